import { Component, Directive, EventEmitter, Input, OnInit } from '@angular/core';
import { COMPILE_INIT_PARTS, CoreSitePluginsCompileInitComponent } from '../compile-init-component';

/** The fields by which the plugin's handler for a question is found. Its template gets the whole object. */
interface QuestionRecord {
  type: string;
  preferredBehaviour?: string;
}

/** Base class of a plugin's components for questions. */
@Directive()
export abstract class CoreSitePluginsQuestionPart
  extends CoreSitePluginsCompileInitComponent
  implements OnInit
{
  @Input() question?: QuestionRecord;
  @Input() component?: string;
  @Input() componentId?: number;
  @Input() attemptId?: number;
  @Input() offlineEnabled?: boolean;
  /** Emits when a button of the behaviour was pressed. */
  @Input() buttonClicked?: EventEmitter<unknown>;
  /** Emits if the question can't be shown. */
  @Input() onAbort?: EventEmitter<void>;

  ngOnInit(): void {
    const { question, component, componentId, attemptId, offlineEnabled, buttonClicked, onAbort } = this;
    if (question) {
      this.getHandlerData(this.findHandlerName(question));
    }
    Object.assign(this.jsData, {
      question,
      component,
      componentId,
      attemptId,
      offlineEnabled,
      buttonClicked,
      onAbort,
    });
  }

  protected abstract findHandlerName(question: QuestionRecord): string | undefined;
}

/** A question of a plugin's type. */
@Component({
  selector: 'core-site-plugins-question',
  templateUrl: '../compile-init.html',
  imports: [COMPILE_INIT_PARTS],
})
export class CoreSitePluginsQuestionComponent extends CoreSitePluginsQuestionPart {
  protected findHandlerName({ type }: QuestionRecord): string | undefined {
    return this.registries.get('CoreQuestionDelegate')?.getHandlerName(`qtype_${type}`);
  }
}
