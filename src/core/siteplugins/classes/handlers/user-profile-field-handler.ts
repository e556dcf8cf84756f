import type { Type } from '@angular/core';
import {
  CoreUserProfileField,
  CoreUserProfileFieldHandler,
  CoreUserProfileFieldHandlerData,
  getFieldControlName,
} from '@core/user/providers/profile-field-delegate';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Handles a profile field type of a plugin. */
export class CoreSitePluginsUserProfileFieldHandler
  extends CoreSitePluginsBaseHandler
  implements CoreUserProfileFieldHandler
{
  constructor(
    name: string,
    readonly type: string,
  ) {
    super(name);
  }

  async getComponent(): Promise<Type<unknown>> {
    return (await import('../../components/user-profile-field/user-profile-field'))
      .CoreSitePluginsUserProfileFieldComponent;
  }

  getData(
    field: CoreUserProfileField,
    _signup: boolean,
    _registerAuth: string,
    formValues: Record<string, unknown>,
  ): CoreUserProfileFieldHandlerData {
    const name = getFieldControlName(field);

    return { type: field.type || field.datatype || '', name, value: formValues[name] };
  }
}
