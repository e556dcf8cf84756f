import { Component, NgZone, OnInit, ViewChild, inject } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import { CoreNavComponent } from '@components/nav/nav';
import type { SqlProblem } from '@device/workers/sqlite-protocol';
import { CoreDbProvider } from '@providers/db';
import { CoreEventsProvider } from '@providers/events';
import { CoreNavigator } from '@providers/navigator';
import { CoreCustomURLSchemesProvider } from '@providers/urlschemes';
import { CoreSessionWiring } from './session-wiring';
import { markStart } from './start-marks';
import { addVersionClass, removeVersionClass } from './version-classes';

/** The root of everything on screen: one stack of pages, and what opens above it. */
@Component({
  selector: 'core-app-root',
  templateUrl: 'app.component.html',
  styleUrl: 'app.component.scss',
  imports: [CoreNavComponent, IonApp, TranslatePipe],
})
export class OrvaneMobileApp implements OnInit {
  readonly rootPage = 'CoreLoginInitPage';
  /** What keeps the app from its data. It can do nothing then. */
  storageProblem?: SqlProblem;

  @ViewChild(CoreNavComponent, { static: true }) private readonly stack!: CoreNavComponent;
  private readonly events = inject(CoreEventsProvider);
  private readonly navigator = inject(CoreNavigator);
  private readonly urlSchemes = inject(CoreCustomURLSchemesProvider);
  private readonly zone = inject(NgZone);

  constructor() {
    inject(CoreSessionWiring).start();
    this.tellStorageProblem(inject(CoreDbProvider));
    // The device calls this with an address that opens the app, or a file that is shared with it.
    window.handleOpenURL = url => this.zone.run(() => this.openUrl(url));
  }

  ngOnInit(): void {
    this.navigator.setRootStack(this.stack);
    this.stack.viewDidEnter
      .pipe(
        filter(({ name }) => name !== this.rootPage),
        take(1),
      )
      .subscribe(() => markStart('firstPageShown'));
  }

  addVersionClass(release: string): void {
    addVersionClass(release);
  }

  removeVersionClass(): void {
    removeVersionClass();
  }

  /** Closes the topmost modal, popover or dialog. Answers whether one was open. */
  closeModal(): Promise<boolean> {
    return this.navigator.closeTopOverlay();
  }

  protected tryAgain(): void {
    location.reload();
  }

  private tellStorageProblem(databases: CoreDbProvider): void {
    void databases.problem.then(problem => {
      this.storageProblem = problem;
      if (problem === 'elsewhere') {
        void databases.othersClosed().then(() => this.tryAgain());
      }
    });
  }

  private openUrl(url: string): void {
    this.events.trigger(CoreEventsProvider.APP_LAUNCHED_URL, url);
    // It tells its errors itself, and fails for addresses that others take from the event.
    this.urlSchemes.handleCustomURL(url).catch(() => undefined);
  }
}
