import { Component, OnChanges, SimpleChanges, createComponent, EnvironmentInjector } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreNavStack } from '@providers/navigator';
import { CoreDynamicComponent } from './dynamic-component';

@Component({ selector: 'core-test-part', template: '{{ mode }} {{ value }}' })
class Part implements OnChanges {
  mode?: string;
  value?: number;
  readonly changes: Record<string, unknown>[] = [];

  ngOnChanges(changes: SimpleChanges): void {
    this.changes.push(
      Object.fromEntries(Object.entries(changes).map(([name, change]) => [name, change.currentValue])),
    );
  }

  add(one: number, other: number): number {
    return one + other;
  }
}

@Component({ selector: 'core-test-other-part', template: 'other {{ value }}' })
class OtherPart extends Part {}

@Component({ template: '' })
class BrokenPart {
  constructor() {
    throw new Error('broken');
  }
}

@Component({
  template: `<core-dynamic-component [component]="component" [data]="data">nothing</core-dynamic-component>`,
  imports: [CoreDynamicComponent],
})
class Host {
  component?: any;
  data: Record<string, unknown> = { mode: 'edit', value: 1 };
}

describe('a component that is chosen at run time', () => {
  let fixture: ComponentFixture<Host>;
  const nav = {};
  const shown = () => fixture.nativeElement.textContent.trim();
  const dynamic = () => fixture.debugElement.children[0].componentInstance as CoreDynamicComponent;

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [provideTranslateService(), { provide: CoreNavStack, useValue: nav }],
      rethrowApplicationErrors: false,
    });
    fixture = TestBed.createComponent(Host);
  });

  function show(component: unknown): void {
    fixture.componentInstance.component = component;
    check();
  }

  function check(): void {
    fixture.changeDetectorRef.markForCheck();
    fixture.detectChanges();
  }

  it('gets its data, and is told about changes', () => {
    show(Part);
    expect(shown()).toBe('edit 1');

    const { data } = fixture.componentInstance;
    data['value'] = 2;
    check();
    delete data['mode'];
    check();
    check();
    expect(shown()).toBe('edit 2');
    expect(dynamic().instance.changes).toEqual([
      { mode: 'edit', value: 1 },
      { value: 2 },
      { mode: undefined },
    ]);
  });

  it('its functions can be called by name', () => {
    expect(dynamic().callComponentFunction('add', [1, 2])).toBeUndefined();
    show(Part);

    expect(dynamic().callComponentFunction('add', [1, 2])).toBe(3);
    expect(dynamic().callComponentFunction('mode')).toBeUndefined();
  });

  it('can be replaced by another one, or removed', () => {
    show(Part);
    show(OtherPart);
    expect(shown()).toBe('other 1');
    expect(dynamic().instance.changes).toEqual([{ mode: 'edit', value: 1 }]);

    show(undefined);
    expect(shown()).toBe('nothing');
    show(BrokenPart);
    expect(shown()).toBe('nothing');
  });

  it('can be an existing component', () => {
    const part = createComponent(Part, { environmentInjector: TestBed.inject(EnvironmentInjector) });
    show(part);

    expect(shown()).toBe('edit 1');
    expect(part.instance).toMatchObject({
      NavController: nav,
      componentContainer: fixture.nativeElement.querySelector('core-dynamic-component'),
    });
  });
});
