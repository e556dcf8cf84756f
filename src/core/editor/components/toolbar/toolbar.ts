import {
  AfterViewInit,
  Component,
  ElementRef,
  EventEmitter,
  Input,
  NgZone,
  OnDestroy,
  Output,
  ViewChild,
  inject,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreEditorStyle, CoreEditorTool, HIDE, TOGGLE, TOOLS } from './tools';

/** Pixels, the same value as in the styles. */
const BUTTON_WIDTH = 44;
const ARROW_WIDTH = 32;

/** The buttons of the editor. If they don't all fit, the user can scroll them page by page. */
@Component({
  selector: 'core-editor-toolbar',
  templateUrl: './toolbar.html',
  styleUrl: './toolbar.scss',
  imports: [CoreIconComponent, TranslatePipe],
  host: { role: 'toolbar', '(keydown)': 'move($event)' },
})
export class CoreEditorToolbarComponent implements AfterViewInit, OnDestroy {
  /** The formats of the selected text. */
  @Input() styles: Partial<Record<CoreEditorStyle, boolean>> = {};
  /** Whether the text is shown formatted, not as HTML. */
  @Input() isRich = true;
  @Input() set canHide(canHide: boolean) {
    this.tools = TOOLS.filter(({ command }) => canHide || command !== HIDE);
  }
  @Output() readonly action = new EventEmitter<{ event: Event; tool: CoreEditorTool }>();

  protected tools = TOOLS;
  protected readonly toggleIndex = TOOLS.findIndex(({ command }) => command === TOGGLE);
  /** Index of the button that the Tab key reaches. */
  protected current = 0;
  protected toolbarArrows = false;
  protected toolbarPrevHidden = true;
  protected toolbarNextHidden = false;

  @ViewChild('strip', { static: true }) private readonly strip!: ElementRef<HTMLElement>;
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  // Also fires when a hidden page is shown again.
  private readonly sizes = new ResizeObserver(() => this.zone.run(() => this.updateToolbarButtons()));

  ngAfterViewInit(): void {
    this.sizes.observe(this.element);
  }

  ngOnDestroy(): void {
    this.sizes.disconnect();
  }

  toolbarNext(event: Event): void {
    this.turn(event, 1);
  }

  toolbarPrev(event: Event): void {
    this.turn(event, -1);
  }

  /** Shows as many whole buttons as fit. */
  updateToolbarButtons(): void {
    const width = this.element.clientWidth;
    if (!width) {
      return;
    }
    this.toolbarArrows = width < this.tools.length * BUTTON_WIDTH;
    const room = width - 2 * ARROW_WIDTH;
    const toolWidth = this.toolbarArrows ? room / Math.max(1, Math.floor(room / BUTTON_WIDTH)) : BUTTON_WIDTH;
    this.element.style.setProperty('--tool-width', `${toolWidth}px`);
    // Only after the arrows have been rendered, which take up space.
    requestAnimationFrame(() => this.updateToolbarArrows());
  }

  updateToolbarArrows(): void {
    const { scrollLeft, clientWidth, scrollWidth } = this.strip.nativeElement;
    // Negative if the direction is from right to left. Browsers round it.
    const position = Math.abs(scrollLeft);
    this.toolbarPrevHidden = position <= 1;
    this.toolbarNextHidden = position + clientWidth >= scrollWidth - 1;
  }

  protected isEnabled({ command }: CoreEditorTool): boolean {
    return this.isRich || command === TOGGLE || command === HIDE;
  }

  protected isPressed({ command, style }: CoreEditorTool): boolean | null {
    return command === TOGGLE ? !this.isRich : style ? !!this.styles[style] : null;
  }

  protected run(event: Event, tool: CoreEditorTool): void {
    this.action.emit({ event, tool });
  }

  /** Arrow keys move between the buttons, as usual in toolbars. */
  protected move(event: KeyboardEvent): void {
    const buttons = [...this.strip.nativeElement.querySelectorAll<HTMLElement>('button:enabled')];
    const index = buttons.indexOf(event.target as HTMLElement);
    const forwards = getComputedStyle(this.element).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight';
    const target = {
      [forwards === 'ArrowRight' ? 'ArrowLeft' : 'ArrowRight']: index - 1,
      [forwards]: (index + 1) % buttons.length,
      Home: 0,
      End: -1,
    }[event.key];
    if (index >= 0 && target !== undefined) {
      event.preventDefault();
      buttons.at(target)?.focus();
    }
  }

  private turn(event: Event, pages: 1 | -1): void {
    event.preventDefault();
    event.stopPropagation();
    const { nativeElement: strip } = this.strip;
    const direction = getComputedStyle(strip).direction === 'rtl' ? -1 : 1;
    strip.scrollBy({ left: direction * pages * strip.clientWidth, behavior: 'smooth' });
  }
}
