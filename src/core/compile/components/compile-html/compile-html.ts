import {
  ChangeDetectorRef,
  Component,
  ComponentRef,
  DoCheck,
  ElementRef,
  EnvironmentInjector,
  EventEmitter,
  Injector,
  Input,
  KeyValueDiffers,
  OnChanges,
  OnDestroy,
  Output,
  SimpleChanges,
  Type,
  ViewChild,
  createComponent,
  inject,
} from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePromiseDefer, promiseDefer } from '@providers/utils/async';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreCompileProvider, CoreCompileServices } from '../../providers/compile';

interface PendingCall {
  params: unknown[];
  defer: CorePromiseDefer<any>;
}

/** Stands in for a template that is empty, or can't be compiled. */
const EMPTY_TEMPLATE = '<div></div>';

/** Milliseconds for which a template may fail: scripts often fetch what it shows. */
const PATIENCE = 1500;

/**
 * Shows a template that is known only when the app runs. A script can work with it: both share one object, with the
 * values of the host and the services of the app.
 *
 * Whatever goes wrong in the template stays in here. The rest of the screen is drawn as ever.
 */
@Component({
  selector: 'core-compile-html',
  template: `
    @if (!loaded) {
      <core-loading />
    }
    @if (hasErrors || isFailing) {
      <div role="alert">
        <ion-item lines="none">
          <core-icon slot="start" name="warning" color="danger" />
          <ion-label class="ion-text-wrap">{{ 'core.compile.templateerror' | translate }}</ion-label>
        </ion-item>
      </div>
    }
    <div #container></div>
  `,
  imports: [PAGE_PARTS],
})
export class CoreCompileHtmlComponent implements OnChanges, DoCheck, OnDestroy {
  /** The template. Nothing is compiled while it is empty. */
  @Input() text?: string;
  /** Runs once for each new instance, with it as `this`. */
  @Input() javascript?: string;
  /** Values for the template and the script, by name. */
  @Input() jsData?: Record<string, any>;
  /** What the template can use besides the shared screen parts. */
  @Input() extraImports: readonly (Type<unknown> | readonly unknown[])[] = [];
  /** Services for the script besides those that all scripts have. */
  @Input() extraProviders: CoreCompileServices = {};
  /** Compiles again with each new value that counts as true, also when text and script stay as they were. */
  @Input() forceCompile?: boolean | number;

  /** Gives each new instance. */
  @Output() readonly created = new EventEmitter<any>();
  /** Whether a compilation is under way. */
  @Output() readonly compiling = new EventEmitter<boolean>();

  /** What the template shows and the script works with. */
  componentInstance?: any;
  loaded = false;

  @ViewChild('container', { static: true }) private readonly container!: ElementRef<HTMLElement>;

  /** Whether the template or its script has errors. */
  protected hasErrors = false;
  /** Whether the template can't be drawn with the values of now. */
  protected isFailing = false;
  protected componentRef?: ComponentRef<unknown>;
  protected creatingComponent = false;
  /** Calls that wait for an instance, by the names of the methods. */
  protected readonly pendingCalls = new Map<string, PendingCall>();

  private readonly compileProvider = inject(CoreCompileProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly environmentInjector = inject(EnvironmentInjector);
  private readonly injector = inject(Injector);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCompileHtmlComponent');
  private readonly navCtrl = injectPageStack();
  private readonly differs = inject(KeyValueDiffers).find({});

  private differ = this.differs.create<string, any>();
  /** Of several compilations only the latest counts. */
  private lastCompilation = 0;
  private destroyed = false;
  /** Runs since the template has begun to fail. */
  private failureTimer?: ReturnType<typeof setTimeout>;

  ngOnChanges({ text, javascript, forceCompile }: SimpleChanges): void {
    if (this.text && (text || javascript || (forceCompile && this.forceCompile))) {
      void this.compile(this.text);
    }
  }

  /** Copies the host's values to the instance, and draws it. Angular doesn't do so by itself here. */
  ngDoCheck(): void {
    if (!this.componentInstance || this.creatingComponent) {
      return;
    }
    const changes = this.differ.diff(this.jsData ?? {});
    if (changes) {
      // What the user has typed into the other entries stays.
      const changed: Record<string, any> = {};
      changes.forEachAddedItem(({ key, currentValue }) => (changed[key] = currentValue));
      changes.forEachChangedItem(({ key, currentValue }) => (changed[key] = currentValue));
      this.setInputData(changed);
    }
    try {
      if (changes) {
        this.componentInstance.ngOnChanges?.(this.domUtils.createChangesFromKeyValueDiff(changes));
      }
      this.componentRef?.changeDetectorRef.detectChanges();
      this.clearFailure();
    } catch (error) {
      this.noteFailure(error);
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.clearFailure();
    this.destroyComponent();
    this.settlePendingCalls();
  }

  /**
   * Calls a method of the instance, if it has it.
   *
   * @param callWhenCreated Whether the call waits for an instance. One with the same name takes its place.
   */
  callComponentFunction(name: string, params: unknown[] = [], callWhenCreated = true): any {
    if (this.componentInstance) {
      return this.call(name, params);
    }
    if (!callWhenCreated || this.loaded || this.destroyed) {
      return undefined;
    }
    const pending = this.pendingCalls.get(name);
    const defer = pending?.defer ?? promiseDefer<any>();
    this.pendingCalls.set(name, { params, defer });

    return defer.promise;
  }

  /** Gives the instance values of the host: all of them, when none are named. */
  setInputData(data = this.jsData): void {
    if (this.componentInstance) {
      Object.assign(this.componentInstance, data);
    }
  }

  private async compile(text: string): Promise<void> {
    const compilation = ++this.lastCompilation;
    const isOutdated = (): boolean => this.destroyed || compilation !== this.lastCompilation;
    let hasErrors = false;

    this.compiling.emit(true);
    // The script works without its template too: it may decide whether the page can be left.
    for (const template of [text, EMPTY_TEMPLATE]) {
      try {
        const component = await this.compileProvider.createAndCompileComponent(
          template,
          this.makeClass(() => (hasErrors = true)),
          this.extraImports,
        );
        if (isOutdated()) {
          return;
        }
        this.createComponent(component);
        break;
      } catch (error) {
        hasErrors = true;
        this.logger.error('A template cannot be shown', error);
      }
    }
    if (isOutdated()) {
      return;
    }

    this.loaded = true;
    this.clearFailure();
    this.hasErrors = hasErrors;
    if (this.componentInstance) {
      this.created.emit(this.componentInstance);
    }
    this.settlePendingCalls();
    this.compiling.emit(false);
  }

  /** The class behind a template. Its instances have everything when the script runs, and the script runs first. */
  private makeClass(onScriptError: () => void): Type<unknown> {
    // eslint-disable-next-line @typescript-eslint/no-this-alias
    const host = this;

    return class {
      constructor() {
        host.compileProvider.injectServices(this, host.extraProviders);
        Object.assign(
          this,
          {
            ChangeDetectorRef: host.getChangeDetector(inject(ChangeDetectorRef)),
            NavController: host.navCtrl,
            componentContainer: host.element,
          },
          host.jsData,
        );
        if (host.javascript) {
          host.compileProvider.executeJavascript(this, host.javascript, onScriptError);
        }
      }
    };
  }

  /** While the script runs there is nothing yet that could be drawn. The template comes right after it. */
  private getChangeDetector(detector: ChangeDetectorRef): ChangeDetectorRef {
    const detectChanges = detector.detectChanges.bind(detector);
    detector.detectChanges = () => {
      if (!this.creatingComponent) {
        detectChanges();
      }
    };

    return detector;
  }

  private createComponent(component: Type<unknown>): void {
    this.destroyComponent();
    this.creatingComponent = true;
    // Parts of the template look for the page around them.
    const hostElement = this.container.nativeElement.appendChild(document.createElement('div'));
    // It starts with the values of now.
    this.differ = this.differs.create();
    this.differ.diff(this.jsData ?? {});
    try {
      this.componentRef = createComponent(component, {
        environmentInjector: this.environmentInjector,
        elementInjector: this.injector,
        hostElement,
      });
      this.componentInstance = this.componentRef.instance;
    } finally {
      this.creatingComponent = false;
    }
  }

  private destroyComponent(): void {
    this.componentInstance = undefined;
    try {
      this.componentRef?.destroy();
    } catch (error) {
      this.logger.error('A compiled template could not end in order', error);
    }
    this.componentRef = undefined;
    this.container.nativeElement.replaceChildren();
  }

  private call(name: string, params: unknown[]): any {
    const { componentInstance } = this;

    return typeof componentInstance?.[name] === 'function' ? componentInstance[name](...params) : undefined;
  }

  /** Completes also without an instance, so that a page that waits for it can be left. */
  private settlePendingCalls(): void {
    const calls = [...this.pendingCalls];
    this.pendingCalls.clear();
    for (const [name, { params, defer }] of calls) {
      try {
        defer.resolve(this.call(name, params));
      } catch (error) {
        defer.reject(error);
      }
    }
  }

  private noteFailure(error: unknown): void {
    if (!this.failureTimer) {
      this.logger.error('A template fails', error);
      this.failureTimer = setTimeout(() => (this.isFailing = true), PATIENCE);
    }
  }

  private clearFailure(): void {
    clearTimeout(this.failureTimer);
    this.failureTimer = undefined;
    this.isFailing = false;
  }
}
