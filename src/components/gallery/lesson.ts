import { Component, ViewChild, inject } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CoreBackButtonDirective } from '@directives/back-button';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreInitDelegate } from '@providers/init';
import { CoreNavParams } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';

/** An item of the gallery's course. Its text contains files of the current site, which is the development site. */
@Component({
  selector: 'page-core-gallery-lesson',
  templateUrl: 'lesson.html',
  imports: [
    CoreBackButtonDirective,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreTabComponent,
    CoreTabsComponent,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
  ],
})
export class CoreGalleryLessonPage {
  @ViewChild(CoreTabsComponent) private readonly tabs?: CoreTabsComponent;

  protected readonly lesson: string = inject(CoreNavParams).get('lesson');
  protected text = '';
  protected isDone = false;

  constructor() {
    const sites = inject(CoreSitesProvider);
    void inject(CoreInitDelegate)
      .ready()
      .then(() => (this.text = writeLesson(sites.getCurrentSite()?.getURL() ?? '')));
  }

  ionViewDidEnter(): void {
    this.tabs?.ionViewDidEnter();
  }

  ionViewDidLeave(): void {
    this.tabs?.ionViewDidLeave();
  }
}

function writeLesson(siteUrl: string): string {
  const files = `${siteUrl}/pluginfile.php/21/mod_page/content/1`;

  return `
    <p>Water passes through a membrane towards the saltier side. The <a href="#results">results</a> are below, and more
      is on <a href="${siteUrl}/policy.html">a page of the site</a>.</p>
    <p><img src="${files}/beaker.png" width="60%" alt="A beaker of salt water"></p>
    <video controls width="480" poster="${files}/poster.png" title="The experiment">
      <source src="${files}/experiment.wav" type="audio/wav">
    </video>
    <h3 id="results" style="margin-top: 600px">Results</h3>
    <p>The potato has lost a tenth of its weight.</p>
    <script>document.title = 'taken over'</script><img src="x" alt="" hidden onerror="document.title = 'taken over'">`;
}
