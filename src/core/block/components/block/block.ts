import {
  Component,
  ElementRef,
  Injector,
  Input,
  OnChanges,
  OnDestroy,
  OnInit,
  SimpleChanges,
  Type,
  ViewChild,
  inject,
} from '@angular/core';
import type { Subscription } from 'rxjs';
import { isWaitingForContents } from '@classes/first-page';
import { pause, untilOnScreen } from '@classes/pause';
import { Turns } from '@classes/turns';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreBlockDelegate, type CoreBlockHandlerData } from '../../providers/delegate';
import type { CoreBlockRecord } from '../../site-functions';

/**
 * Renders the blocks one after another, each with its contents, so that the first ones appear first. Slow phones need a
 * moment for each, and must stay responsive meanwhile.
 */
const drawing = new Turns();
/** Milliseconds that the next block waits for the contents of the previous one. The site may be slow. */
const CONTENTS_PATIENCE = 100;
/** Screen widths at which a block can be beside the others: see `_blocks.scss`. */
const HAS_ASIDE = '(min-width: 992px)';

/** Shows one block of a site, if the app supports its type. */
@Component({
  selector: 'core-block',
  template: `
    @if (loaded && componentClass && block?.visible) {
      <div [class]="blockClass">
        <core-dynamic-component [component]="componentClass" [data]="data" />
      </div>
    }
  `,
  host: { '[class.core-block-aside]': 'isAside', '[attr.aria-busy]': 'isWaiting || null' },
  imports: [CoreDynamicComponent],
})
export class CoreBlockComponent implements OnInit, OnChanges, OnDestroy {
  @Input() block?: CoreBlockRecord;
  @Input() contextLevel?: string;
  @Input() instanceId?: number;
  /** Further inputs of the block's own component. */
  @Input() extraData?: Record<string, unknown>;

  @ViewChild(CoreDynamicComponent) dynamicComponent?: CoreDynamicComponent;

  loaded = false;
  componentClass?: Type<unknown>;
  blockClass?: string;
  isAside = false;
  /** Whether it isn't known yet what to show. */
  protected isWaiting = false;
  readonly data: Record<string, unknown> = {};

  private readonly blocks = inject(CoreBlockDelegate);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly events = inject(CoreEventsProvider);
  private readonly injector = inject(Injector);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreBlockComponent');
  private subscription?: Subscription;
  /** Number of the latest load: results of older ones are ignored. */
  private lastLoad = 0;

  ngOnInit(): void {
    if (!this.block) {
      this.loaded = true;
    } else if (this.block.visible !== false) {
      void this.loadDisplayData();
      // The block's handler may be added later by a site plugin.
      this.subscription = this.blocks.blocksUpdateObservable.subscribe(() => void this.loadDisplayData());
    }
  }

  ngOnChanges({ extraData }: SimpleChanges<CoreBlockComponent>): void {
    if (extraData) {
      Object.assign(this.data, this.extraData);
    }
  }

  ngOnDestroy(): void {
    this.subscription?.unsubscribe();
  }

  async doRefresh(refresher?: unknown, done?: () => void, showErrors = false): Promise<void> {
    await this.dynamicComponent?.callComponentFunction('doRefresh', [refresher, done, showErrors]);
  }

  async invalidate(): Promise<void> {
    await this.dynamicComponent?.callComponentFunction('invalidateContent');
  }

  private async loadDisplayData(): Promise<void> {
    const load = ++this.lastLoad;
    const { block, contextLevel, instanceId } = this;
    this.isWaiting = !this.loaded;
    try {
      const display = await this.blocks.getBlockDisplayData(
        this.injector,
        block!,
        contextLevel!,
        instanceId!,
      );
      // Set before anything is rendered, so that nothing moves later.
      this.isAside = !!display?.isAside;
      if (this.isAside && matchMedia(HAS_ASIDE).matches) {
        // A block at the side is rendered after the other blocks, which are all in the queue when this step ends.
        await drawing.take('', pause);
      }
      await drawing.take('', async () => {
        if (load === this.lastLoad) {
          this.show(display);
          await this.waitForContents();
          await untilOnScreen();
        }
      });
    } catch (error) {
      this.logger.error(`The block '${block!.name}' can't be shown`, error);
    } finally {
      if (load === this.lastLoad) {
        this.isWaiting = false;
      }
    }
  }

  private show(display: CoreBlockHandlerData | undefined): void {
    this.isWaiting = false;
    this.componentClass = display?.component;
    if (display?.component) {
      const { block, contextLevel, instanceId } = this;
      const { title, link, linkParams } = display;
      Object.assign(this.data, { title, link, linkParams, block, contextLevel, instanceId }, this.extraData);
      this.blockClass = display.class;
      this.loaded = true;
    }
  }

  private async waitForContents(): Promise<void> {
    // By then it has been rendered.
    await pause();
    if (!isWaitingForContents(this.element)) {
      return;
    }
    await new Promise<void>(resolve => {
      const end = (): void => {
        observer.off();
        clearTimeout(timer);
        resolve();
      };
      const observer = this.events.on(
        CoreEventsProvider.CORE_LOADING_CHANGED,
        () => !isWaitingForContents(this.element) && end(),
      );
      const timer = setTimeout(end, CONTENTS_PATIENCE);
    });
  }
}
