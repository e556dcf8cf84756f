import { Directive, Input, OnInit } from '@angular/core';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';

/** What the components of all plugins have in common. Their hosts give them their inputs, and say when they have failed. */
@Directive()
export abstract class AddonModAssignPluginComponentBase implements OnInit {
  @Input() assign!: AddonModAssignAssignmentRecord;
  /** Its `userid` says whose it is, also for that of a team. */
  @Input() submission!: AddonModAssignSubmissionRecord;
  @Input() plugin!: AddonModAssignPluginData;
  /** The settings of the plugin in this assignment. */
  @Input() configs: Record<string, string> = {};
  /** Whether it stands in a form. */
  @Input() edit = false;

  loaded = false;
  /** Whether what it shows couldn't be read. An empty form in its place would delete it. */
  hasFailed = false;

  ngOnInit(): void {
    void this.load();
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    try {
      await this.readContent();
      this.loaded = true;
    } catch {
      this.hasFailed = true;
    }
  }

  /** Has what it stores of the site's answers asked anew. */
  async invalidate(): Promise<void> {}

  /** Reads what there is to show or to edit. */
  protected async readContent(): Promise<void> {}
}
