import { NgComponentOutlet } from '@angular/common';
import { Component, Provider, Type } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { FilesSection } from './files';
import { FormsSection } from './forms';
import { ListsSection } from './lists';
import { MenusSection } from './menus';
import { StatesSection } from './states';
import { WidgetsSection } from './widgets';

/** Each shows a family of screen parts in all their states. */
const SECTIONS: Record<string, Type<unknown>> = {
  states: StatesSection,
  widgets: WidgetsSection,
  menus: MenusSection,
  files: FilesSection,
  forms: FormsSection,
  lists: ListsSection,
};

/** All shared screen parts on one page. Development builds show it at "#gallery", one section at "#gallery/files". */
@Component({
  selector: 'page-core-gallery',
  templateUrl: './gallery.html',
  styleUrl: './gallery.scss',
  imports: [
    CoreContextMenuComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    NgComponentOutlet,
  ],
})
export class CoreGalleryPage {
  protected readonly sections = Object.entries(SECTIONS).filter(([name]) =>
    `${location.hash}/`.startsWith('#gallery/' + (location.hash.includes('/') ? `${name}/` : '')),
  );

  protected toggleScheme(): void {
    document.body.classList.toggle('scheme-dark');
  }

  protected toggleDirection(): void {
    document.dir = document.dir === 'rtl' ? 'ltr' : 'rtl';
  }
}
