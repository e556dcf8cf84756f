import { Component, ElementRef, EventEmitter, Input, OnDestroy, Output, inject } from '@angular/core';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreExternalContentDirective } from '@directives/external-content';

/** A picture in a text of the site. */
export interface AddonQtypeDdPicture {
  src: string;
  alt: string;
}

/** A position in pixels of the picture in its natural size. */
export interface AddonQtypeDdPoint {
  x: number;
  y: number;
}

/** How long loading the picture again may take, in milliseconds. */
const PATIENCE = 10_000;

/** The picture of a question. The content is placed on top of it, and needs its natural size. */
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
  /** The component for which the picture is stored. */
  @Input() component?: string;
  @Input() componentId?: number;
  /** Emits when the picture has loaded, and its size is known. */
  @Output() readonly shown = new EventEmitter<void>();

  /** The natural size, in pixels. 0 until the picture has loaded. */
  width = 0;
  height = 0;

  protected hasFailed = false;
  protected isTrying = false;
  /** The address of a picture that couldn't be loaded. */
  private failedAddress = '';
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  /** Passes the scale of the picture to the parent, for items that are pictures too. */
  private readonly sizes = new ResizeObserver(([{ target, contentRect }]) =>
    this.element.parentElement!.style.setProperty(
      '--scale',
      String(contentRect.width / (target as HTMLImageElement).naturalWidth),
    ),
  );

  ngOnDestroy(): void {
    this.sizes.disconnect();
  }

  /** Returns the position of a tap on the picture, in pixels of its natural size. Undefined for a tap outside it, or for a key. */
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
    // Load it past the cache, because Firefox would show the broken picture again.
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
