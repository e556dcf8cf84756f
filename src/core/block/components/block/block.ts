import {
  Component,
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
import { pause } from '@classes/pause';
import { Turns } from '@classes/turns';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreBlockDelegate } from '../../providers/delegate';
import type { CoreBlockRecord } from '../../site-functions';

/** Blocks are drawn one after another. Slow phones need a moment for each, and must answer to the finger meanwhile. */
const drawing = new Turns();

/** Shows one block of a site, if the app knows how. */
@Component({
  selector: 'core-block',
  template: `
    @if (loaded && componentClass && block?.visible) {
      <div [class]="blockClass">
        <core-dynamic-component [component]="componentClass" [data]="data" />
      </div>
    }
  `,
  host: { '[class.core-block-aside]': 'isAside' },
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
  readonly data: Record<string, unknown> = {};

  private readonly blocks = inject(CoreBlockDelegate);
  private readonly injector = inject(Injector);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreBlockComponent');
  private subscription?: Subscription;
  /** Answers to older questions come too late. */
  private lastLoad = 0;

  ngOnInit(): void {
    if (!this.block) {
      this.loaded = true;
    } else if (this.block.visible !== false) {
      void this.loadDisplayData();
      // Site plugins may bring the block's handler later.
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
    try {
      const display = await this.blocks.getBlockDisplayData(
        this.injector,
        block!,
        contextLevel!,
        instanceId!,
      );
      // Before anything is drawn, so that nothing moves later.
      this.isAside = !!display?.isAside;
      await drawing.take('', pause);
      if (load !== this.lastLoad) {
        return;
      }
      this.componentClass = display?.component;
      if (display?.component) {
        const { title, link, linkParams } = display;
        Object.assign(
          this.data,
          { title, link, linkParams, block, contextLevel, instanceId },
          this.extraData,
        );
        this.blockClass = display.class;
        this.loaded = true;
      }
    } catch (error) {
      this.logger.error(`The block '${block!.name}' can't be shown`, error);
    }
  }
}
