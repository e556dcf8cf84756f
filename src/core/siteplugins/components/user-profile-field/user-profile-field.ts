import { Component, Input, OnInit, inject } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import {
  CoreUserProfileField,
  CoreUserProfileFieldDelegate,
} from '@core/user/providers/profile-field-delegate';
import { COMPILE_INIT_PARTS, CoreSitePluginsCompileInitComponent } from '../compile-init-component';

/** A profile field of a plugin's type. */
@Component({
  selector: 'core-site-plugins-user-profile-field',
  templateUrl: '../compile-init.html',
  imports: [COMPILE_INIT_PARTS],
})
export class CoreSitePluginsUserProfileFieldComponent
  extends CoreSitePluginsCompileInitComponent
  implements OnInit
{
  @Input() field?: CoreUserProfileField;
  @Input() signup = false;
  @Input() edit = false;
  @Input() disabled = false;
  @Input() form?: FormGroup;
  @Input() registerAuth?: string;

  private readonly fields = inject(CoreUserProfileFieldDelegate);

  ngOnInit(): void {
    const { field, signup, edit, disabled, form, registerAuth } = this;
    if (field) {
      this.getHandlerData(this.fields.getHandlerName(field.type || field.datatype || ''));
    }
    Object.assign(this.jsData, { field, signup, edit, disabled, form, registerAuth });
  }
}
