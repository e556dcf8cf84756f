import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { SafeUrl } from '@angular/platform-browser';
import { IonButton } from '@ionic/angular/ion-button';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreDeviceGeolocation } from '@device/devices/geolocation';
import { CoreLinkDirective } from '@directives/link';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { AddonModDataFieldPluginComponent } from '../../classes/field-plugin-component';
import { AddonModDataFieldLineComponent } from '../line';
import { readNumber } from '../numbers';
import { AddonModDataPosition, formatLatLong, readPosition } from './positions';

/** How long the device may look for its position, in milliseconds. */
const PATIENCE = 30_000;

/** A field with a geographical position. */
@Component({
  selector: 'addon-mod-data-field-latlong',
  templateUrl: './latlong.html',
  imports: [
    AddonModDataFieldLineComponent,
    CoreIconComponent,
    CoreLinkDirective,
    IonButton,
    IonInput,
    IonItem,
    ReactiveFormsModule,
    TranslatePipe,
  ],
})
export class AddonModDataFieldLatlongComponent extends AddonModDataFieldPluginComponent {
  readonly showGeolocation = !inject(CoreAppProvider).isDesktop();

  protected readonly formatLatLong = formatLatLong;

  private readonly geolocation = inject(CoreDeviceGeolocation);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly textUtils = inject(CoreTextUtilsProvider);

  protected get position(): AddonModDataPosition | undefined {
    return readPosition(this.value);
  }

  protected override init(): void {
    if (this.mode === 'edit') {
      this.addControl(`${this.controlName}_0`, readNumber(this.value?.content));
      this.addControl(`${this.controlName}_1`, readNumber(this.value?.content1));
    } else {
      this.addControl(this.controlName);
    }
  }

  /** Returns the address of a map with the position. */
  getLatLongLink({ north, east }: AddonModDataPosition): SafeUrl {
    return this.textUtils.buildAddressURL(`${north.toFixed(4)},${east.toFixed(4)}`);
  }

  /** Fills in the position of the device. */
  async getLocation(): Promise<void> {
    const loading = this.domUtils.showModalLoading('addon.mod_data.gettinglocation', true);
    try {
      const { coords } = await this.geolocation.getCurrentPosition({
        enableHighAccuracy: true,
        timeout: PATIENCE,
      });
      this.form!.patchValue({
        [`${this.controlName}_0`]: coords.latitude,
        [`${this.controlName}_1`]: coords.longitude,
      });
    } catch (error) {
      void this.domUtils.showErrorModalDefault(
        isPermissionDeniedError(error) ? undefined : error,
        isPermissionDeniedError(error)
          ? 'addon.mod_data.locationpermissiondenied'
          : 'addon.mod_data.errorgettinglocation',
        true,
      );
    } finally {
      void loading.dismiss();
    }
  }
}

function isPermissionDeniedError(error: any): boolean {
  return !!error?.PERMISSION_DENIED && error.code === error.PERMISSION_DENIED;
}
