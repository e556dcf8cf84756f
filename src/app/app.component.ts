import { AfterViewInit, Component, ViewChild, inject } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { CoreNavComponent } from '@components/nav/nav';
import { CoreNavigator } from '@providers/navigator';

/** The root of everything on screen: one stack of pages, and what opens above it. */
@Component({
  selector: 'core-app-root',
  template: '<ion-app><core-nav [root]="rootPage" /></ion-app>',
  imports: [CoreNavComponent, IonApp],
})
export class OrvaneMobileApp implements AfterViewInit {
  readonly rootPage = 'CoreLoginInitPage';

  @ViewChild(CoreNavComponent, { static: true }) private readonly stack!: CoreNavComponent;
  private readonly navigator = inject(CoreNavigator);

  ngAfterViewInit(): void {
    this.navigator.setRootStack(this.stack);
  }
}
