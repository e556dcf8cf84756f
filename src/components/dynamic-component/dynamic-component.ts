import {
  ChangeDetectorRef,
  Component,
  ComponentRef,
  DoCheck,
  ElementRef,
  Input,
  KeyValueDiffers,
  OnChanges,
  SimpleChanges,
  Type,
  ViewChild,
  ViewContainerRef,
  inject,
} from '@angular/core';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreNavStack } from '@providers/navigator';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/**
 * Renders a component that is only known at runtime, and passes the entries of `data` to its inputs. Without a component,
 * it shows its own content.
 */
@Component({
  selector: 'core-dynamic-component',
  template: `
    @if (!instance) {
      <ng-content />
    }
    <ng-container #dynamicComponent />
  `,
})
export class CoreDynamicComponent<T = any> implements OnChanges, DoCheck {
  /** The component to show: a class, or an instance that was created elsewhere. */
  @Input() component?: Type<T> | ComponentRef<T> | null;
  @Input() data?: Record<string, any> | null;

  @ViewChild('dynamicComponent', { read: ViewContainerRef, static: true })
  private readonly container?: ViewContainerRef;

  private readonly changeDetector = inject(ChangeDetectorRef);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDynamicComponent');
  private readonly nav = inject(CoreNavStack, { optional: true });
  private readonly differs = inject(KeyValueDiffers).find({});

  /** Created anew for each instance, so that all inputs are set on it. */
  private differ = this.differs.create<string, any>();

  instance?: any;
  lastComponent?: Type<T> | ComponentRef<T> | null;

  ngOnChanges({ component }: SimpleChanges): void {
    if (!component) {
      return;
    }
    if (component.currentValue !== this.lastComponent) {
      this.lastComponent = undefined;
      this.instance = undefined;
      this.container?.clear();
    }
    this.createComponent();
  }

  ngDoCheck(): void {
    const changes = this.instance && this.differ.diff(this.data ?? {});
    if (changes) {
      this.setInputData();
      this.instance.ngOnChanges?.(this.domUtils.createChangesFromKeyValueDiff(changes));
    }
  }

  /** Calls a method of the component, if it exists. */
  callComponentFunction(name: string, params: any[] = []): any {
    return typeof this.instance?.[name] === 'function' ? this.instance[name](...params) : undefined;
  }

  /** Returns whether a component exists now. */
  createComponent(): boolean {
    this.lastComponent = this.component;
    if (!this.component || !this.container) {
      return false;
    }
    if (this.instance) {
      return true;
    }

    try {
      this.instance =
        this.component instanceof ComponentRef
          ? this.attach(this.component, this.container)
          : this.container.createComponent<T>(this.component).instance;
    } catch (error) {
      this.logger.error('Error creating component', error);

      return false;
    }
    this.differ = this.differs.create();
    this.setInputData();

    return true;
  }

  setInputData(): void {
    for (const name in this.data) {
      this.instance[name] = this.data[name];
    }
  }

  /** Scripts of site plugins access the surrounding page through these three properties. */
  private attach(component: ComponentRef<T>, container: ViewContainerRef): T {
    container.insert(component.hostView);

    return Object.assign(component.instance as object, {
      ChangeDetectorRef: this.changeDetector,
      NavController: this.nav ?? undefined,
      componentContainer: this.element,
    }) as T;
  }
}
