import { Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreBackButtonDirective } from '@directives/back-button';
import { CoreNavParams } from '@providers/navigator';

/** A page of the web, shown inside the app. */
@Component({
  selector: 'page-core-viewer-iframe',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content [scrollY]="false">
      <core-iframe [src]="url" />
    </ion-content>
  `,
  imports: [CoreBackButtonDirective, CoreIframeComponent, IonContent, IonHeader, IonTitle, IonToolbar],
})
export class CoreViewerIframePage {
  private readonly params = inject(CoreNavParams);

  readonly title: string = this.params.get('title');
  readonly url: string = this.params.get('url');
}
