import {
  AfterViewInit,
  Component,
  ElementRef,
  Input,
  OnDestroy,
  QueryList,
  ViewChildren,
  inject,
} from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonQtypeDdQuestion } from './question';

/** The area with the items that aren't placed. A tap beside them returns the chosen item. */
@Component({
  selector: 'addon-qtype-dd-items',
  templateUrl: './items.html',
  styleUrl: './items.scss',
  imports: [PAGE_PARTS],
  host: { '(click)': 'tapped($event)' },
})
export class AddonQtypeDdItemsComponent implements AfterViewInit, OnDestroy {
  @Input({ required: true }) drag!: AddonQtypeDdQuestion;
  /** The name of the question in the labels of buttons. */
  @Input() about?: string;

  @ViewChildren('content', { read: ElementRef })
  private readonly contents!: QueryList<ElementRef<HTMLElement>>;
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  /** Notices when pictures have loaded, and changes of the text size or the screen. */
  private readonly sizes = new ResizeObserver(() => this.alignSizes());

  ngAfterViewInit(): void {
    this.contents.forEach(({ nativeElement }) => this.sizes.observe(nativeElement));
  }

  ngOnDestroy(): void {
    this.sizes.disconnect();
  }

  protected tapped({ target }: Event): void {
    if (!(target as Element).closest('button, ion-button')) {
      this.drag.takeBack();
    }
  }

  /**
   * Gives all items and places of a group the size of the largest item: otherwise the sizes would reveal the solution. The places
   * are anywhere in the parent.
   */
  private alignSizes(): void {
    const boxes = this.contents.map(({ nativeElement }) => nativeElement.getBoundingClientRect());
    for (const group of new Set(this.drag.items.map(item => item.group))) {
      const own = boxes.filter((_box, index) => this.drag.items[index].group === group);
      const { style } = this.element.parentElement!;
      style.setProperty(`--width-${group}`, `${Math.ceil(Math.max(...own.map(({ width }) => width)))}px`);
      style.setProperty(`--height-${group}`, `${Math.ceil(Math.max(...own.map(({ height }) => height)))}px`);
    }
  }
}
