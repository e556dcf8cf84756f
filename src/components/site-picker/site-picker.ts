import { Component, EventEmitter, Input, Output } from '@angular/core';

/** Lets the user choose one of the stored sites. */
@Component({ selector: 'core-site-picker', template: '' })
export class CoreSitePickerComponent {
  @Input() initialSite?: string;
  /** The id of the site that the user has picked. */
  @Output() readonly siteSelected = new EventEmitter<string>();
}
