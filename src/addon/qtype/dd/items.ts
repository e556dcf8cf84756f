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

/** Where the items are at home. A tap beside them sends the chosen one back. */
@Component({
  selector: 'addon-qtype-dd-items',
  templateUrl: './items.html',
  styleUrl: './items.scss',
  imports: [PAGE_PARTS],
  host: { '(click)': 'tapped($event)' },
})
export class AddonQtypeDdItemsComponent implements AfterViewInit, OnDestroy {
  @Input({ required: true }) drag!: AddonQtypeDdQuestion;
  /** The question, as its buttons name it. */
  @Input() about?: string;

  @ViewChildren('content', { read: ElementRef })
  private readonly contents!: QueryList<ElementRef<HTMLElement>>;
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  /** Tells of late pictures, another text size and a turned screen alike. */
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
   * Gives all items of a group the size of the largest, and their places too: else the sizes would tell which item belongs
   * where. The places stand somewhere in the parent.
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
