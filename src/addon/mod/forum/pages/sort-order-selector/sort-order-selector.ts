import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { AddonModForumSortOrder } from '../../providers/forum';

/** The list of orders for discussions, in a modal. It closes with the selected one. */
@Component({
  selector: 'page-addon-mod-forum-sort-order-selector',
  template: `
    <core-modal-header [heading]="'core.sort' | translate" />
    <ion-content>
      <ion-list id="addon-mod-forum-sort-order-selector">
        @for (order of sortOrders; track order.value) {
          <ion-item
            button
            [detail]="false"
            [class.core-selected-item]="order.value === selected"
            [aria-current]="order.value === selected"
            (click)="selectSortOrder(order)"
          >
            <ion-label>{{ order.label | translate }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
  imports: [CoreModalHeaderComponent, PAGE_PARTS],
})
export class AddonModForumSortOrderSelectorPage {
  private readonly modal = inject<CoreModalRef<AddonModForumSortOrder>>(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly sortOrders: AddonModForumSortOrder[] = this.params.get('sortOrders');
  readonly selected: number = this.params.get('selected');

  selectSortOrder(order: AddonModForumSortOrder): void {
    void this.modal.dismiss(order);
  }
}
