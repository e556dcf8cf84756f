import { Component, EventEmitter, Input, OnChanges, ViewChild, inject } from '@angular/core';
import type { CoreCourseFormatComponent } from '@core/course/components/format/format';
import { CoreCourseFormatDelegate } from '@core/course/providers/format-delegate';
import type { CoreCourseModuleCompletionData, CoreCourseSectionData } from '@core/course/site-functions';
import type { CoreCoursesCourseData } from '@core/courses/site-functions';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type { CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The contents of a course in a plugin's format. */
@Component({
  selector: 'core-site-plugins-course-format',
  template: `
    @if (component && method) {
      <core-site-plugins-plugin-content
        [component]="component"
        [method]="method"
        [args]="args"
        [initResult]="initResult"
        [data]="data"
      />
    }
  `,
  imports: [CoreSitePluginsPluginContentComponent],
})
export class CoreSitePluginsCourseFormatComponent implements OnChanges {
  @Input() course?: CoreCoursesCourseData;
  @Input() sections?: CoreCourseSectionData[];
  @Input() downloadEnabled?: boolean;
  @Input() initialSectionId?: number;
  @Input() initialSectionNumber?: number;
  @Input() moduleId?: number;
  /** Tells the course page that an activity was completed. */
  @Input() completionChanged?: EventEmitter<CoreCourseModuleCompletionData>;
  @Input() coreCourseFormatComponent?: CoreCourseFormatComponent;

  component?: string;
  method?: string;
  args?: Record<string, unknown>;
  initResult?: CoreSitePluginsInitResult;
  /** The data for the plugin's template: a new object whenever an input changes. */
  data?: Record<string, unknown>;

  @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

  private readonly formats = inject(CoreCourseFormatDelegate);
  private readonly sitePlugins = inject(CoreSitePluginsProvider);

  ngOnChanges(): void {
    const { course, sections, downloadEnabled, initialSectionId, initialSectionNumber, moduleId } = this;
    if (!course?.format) {
      return;
    }
    const handler = this.component
      ? undefined
      : this.sitePlugins.getSitePluginHandler(this.formats.getHandlerName(course.format));
    if (handler) {
      this.component = handler.plugin.component;
      this.method = handler.handlerSchema.method;
      this.args = { courseid: course.id, downloadenabled: downloadEnabled };
      this.initResult = handler.initResult;
    }
    this.data = {
      course,
      sections,
      downloadEnabled,
      initialSectionId,
      initialSectionNumber,
      moduleId,
      completionChanged: this.completionChanged,
      coreCourseFormatComponent: this.coreCourseFormatComponent,
    };
  }

  async doRefresh(_refresher?: unknown, _done?: () => void, afterCompletionChange?: boolean): Promise<void> {
    await this.content?.refreshContent(afterCompletionChange);
  }
}
