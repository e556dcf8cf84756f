import { Component, ElementRef, EventEmitter, Input, OnDestroy, Output, inject } from '@angular/core';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreExternalContentDirective } from '@directives/external-content';

/** A picture in a text of the site. */
export interface AddonQtypeDdPicture {
  src: string;
  alt: string;
}

/** In pixels of the picture at its natural size. */
export interface AddonQtypeDdPoint {
  x: number;
  y: number;
}

/** How long a new try may take before the picture is shown as it is, in milliseconds. */
const PATIENCE = 10_000;

/** The picture of a question. What lies on it is the content, which has to know the natural size of the picture. */
@Component({
  selector: 'addon-qtype-dd-picture',
  template: `
    @if (isTrying) {
      <core-loading [hideUntil]="false" />
    } @else if (hasFailed) {
      <core-load-failure (retry)="tryAgain()" />
    } @else {
      <core-loading [hideUntil]="!!width" />
      <div class="picture" [class.loading]="!width">
        <img
          core-external-content
          [src]="picture.src"
          [alt]="picture.alt"
          [component]="component"
          [componentId]="componentId"
          (load)="loaded($event)"
          (error)="fail($event)"
        />
        @if (width) {
          <ng-content />
        }
      </div>
    }
  `,
  styleUrl: './picture.scss',
  imports: [CoreExternalContentDirective, CoreLoadFailureComponent, CoreLoadingComponent],
})
export class AddonQtypeDdPictureComponent implements OnDestroy {
  @Input({ required: true }) picture!: AddonQtypeDdPicture;
  /** For which part of the app the picture is stored. */
  @Input() component?: string;
  @Input() componentId?: number;
  /** The picture is there, and its size is known. */
  @Output() readonly shown = new EventEmitter<void>();

  /** The natural size, in pixels. 0 until the picture is there. */
  width = 0;
  height = 0;

  protected hasFailed = false;
  protected isTrying = false;
  /** From where the picture was loaded that has failed. */
  private failedAddress = '';
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  /** Items that are pictures themselves are scaled along, wherever they stand in the parent. */
  private readonly sizes = new ResizeObserver(([{ target, contentRect }]) =>
    this.element.parentElement!.style.setProperty(
      '--scale',
      String(contentRect.width / (target as HTMLImageElement).naturalWidth),
    ),
  );

  ngOnDestroy(): void {
    this.sizes.disconnect();
  }

  /** Where on the picture a tap was, in pixels of its natural size. Nothing for one beside it, or for a key. */
  findPoint({ clientX, clientY, detail }: MouseEvent): AddonQtypeDdPoint | undefined {
    const box = this.element.querySelector('img')!.getBoundingClientRect();
    const x = Math.round(((clientX - box.left) / box.width) * this.width);
    const y = Math.round(((clientY - box.top) / box.height) * this.height);
    const isInside = x >= 0 && y >= 0 && x <= this.width && y <= this.height;

    return detail && isInside ? { x, y } : undefined;
  }

  protected fail({ target }: Event): void {
    this.failedAddress = (target as HTMLImageElement).src;
    this.hasFailed = true;
  }

  protected async tryAgain(): Promise<void> {
    this.isTrying = true;
    // Firefox would show the broken one once more.
    const request: RequestInit = { cache: 'reload', mode: 'no-cors', signal: AbortSignal.timeout(PATIENCE) };
    await fetch(this.failedAddress, request).catch(() => undefined);
    this.isTrying = false;
    this.hasFailed = false;
  }

  protected loaded(event: Event): void {
    const image = event.target as HTMLImageElement;
    this.width = image.naturalWidth;
    this.height = image.naturalHeight;
    if (!this.width) {
      this.fail(event);
    }
    this.sizes.observe(image);
    this.shown.emit();
  }
}
