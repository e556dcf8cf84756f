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

/** Replaces a template that is empty or can't be compiled. */
const EMPTY_TEMPLATE = '<div></div>';

/** Milliseconds in which errors of a template are ignored: scripts often load its data first. */
const PATIENCE = 1500;

/**
 * Renders a template that is only known at runtime. A script can work with it: both use the same instance, with the
 * values of the host and the services of the app.
 *
 * Errors in the template don't affect the rest of the page.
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
  /** The template. While it is empty, nothing is compiled. */
  @Input() text?: string;
  /** Runs once for each new instance, which is its `this`. */
  @Input() javascript?: string;
  /** Values for the template and the script, by name. */
  @Input() jsData?: Record<string, any>;
  /** Further components for the template, in addition to the shared ones. */
  @Input() extraImports: readonly (Type<unknown> | readonly unknown[])[] = [];
  /** Further services for the script. */
  @Input() extraProviders: CoreCompileServices = {};
  /** Compiles again each time this gets a new truthy value, even if the template and the script are unchanged. */
  @Input() forceCompile?: boolean | number;

  /** Emits each new instance. */
  @Output() readonly created = new EventEmitter<any>();
  /** Whether the template is being compiled. */
  @Output() readonly compiling = new EventEmitter<boolean>();

  /** The instance that the template and the script use. */
  componentInstance?: any;
  loaded = false;

  @ViewChild('container', { static: true }) private readonly container!: ElementRef<HTMLElement>;

  /** Whether the template or its script has errors. */
  protected hasErrors = false;
  /** Whether rendering the template fails with the current values. */
  protected isFailing = false;
  protected componentRef?: ComponentRef<unknown>;
  protected creatingComponent = false;
  /** Calls that wait for an instance, by method name. */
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
  /** Number of the latest compilation: results of older ones are ignored. */
  private lastCompilation = 0;
  private destroyed = false;
  /** Started when rendering first fails. */
  private failureTimer?: ReturnType<typeof setTimeout>;

  ngOnChanges({ text, javascript, forceCompile }: SimpleChanges): void {
    if (this.text && (text || javascript || (forceCompile && this.forceCompile))) {
      void this.compile(this.text);
    }
  }

  /** Copies the host's values to the instance and renders it. Angular doesn't do this automatically here. */
  ngDoCheck(): void {
    if (!this.componentInstance || this.creatingComponent) {
      return;
    }
    const changes = this.differ.diff(this.jsData ?? {});
    if (changes) {
      // Only changed values are copied, so that values changed by the user are kept.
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
   * Calls a method of the instance, if it exists.
   *
   * @param callWhenCreated Whether to wait for an instance. A later call of the same method replaces a waiting one.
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

  /** Copies values of the host to the instance: by default all of them. */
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
    // The script is also useful without its template: it may decide whether the page can be left.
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

  /**
   * Creates the class of the template's component. Its instances get all values and services before the script runs, and
   * the script runs before the template is rendered.
   */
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

  /** While the script runs, there is no view yet. The template is rendered directly after it. */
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
    // Components in the template look for the page that contains them, so the element is added first.
    const hostElement = this.container.nativeElement.appendChild(document.createElement('div'));
    // The differ starts with the current values.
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

  /** Resolves waiting calls even without an instance, so that a page that waits for one can be left. */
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
