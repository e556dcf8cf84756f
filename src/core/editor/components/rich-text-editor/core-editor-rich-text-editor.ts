import {
  Component,
  ElementRef,
  EventEmitter,
  Input,
  OnDestroy,
  OnInit,
  Output,
  ViewChild,
  inject,
} from '@angular/core';
import type { FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { cleanHtml } from '@providers/utils/text/clean';
import { isTrueOrOne, toNumber } from '@providers/utils/utils/flags';

interface Tool {
  /** Translation key. */
  title: string;
  icon: string;
  /** The browser's command, and the value that it takes. */
  command: string;
  value?: string;
}

const TOOLS: Tool[] = [
  { title: 'core.editor.bold', icon: 'fa-bold', command: 'bold' },
  { title: 'core.editor.italic', icon: 'fa-italic', command: 'italic' },
  { title: 'core.editor.underline', icon: 'fa-underline', command: 'underline' },
  { title: 'core.editor.strike', icon: 'fa-strikethrough', command: 'strikethrough' },
  { title: 'core.editor.p', icon: 'fa-paragraph', command: 'formatBlock', value: '<p>' },
  { title: 'core.editor.h3', icon: 'fa-header', command: 'formatBlock', value: '<h3>' },
  { title: 'core.editor.unorderedlist', icon: 'fa-list-ul', command: 'insertUnorderedList' },
  { title: 'core.editor.orderedlist', icon: 'fa-list-ol', command: 'insertOrderedList' },
  { title: 'core.editor.clear', icon: 'fa-eraser', command: 'removeFormat' },
];

/** The field for a text with formats. Its value is HTML. */
@Component({
  selector: 'core-rich-text-editor',
  templateUrl: './core-editor-rich-text-editor.html',
  styleUrl: './core-editor-rich-text-editor.scss',
  imports: [CoreIconComponent, TranslatePipe],
})
export class CoreEditorRichTextEditorComponent implements OnInit, OnDestroy {
  @Input({ required: true }) control!: FormControl<string | null>;
  @Input() placeholder = '';
  /** The accessible name; the placeholder when absent. */
  @Input() label?: string;
  @Input() name = 'core-rich-text-editor';
  @Input() component?: string;
  @Input({ transform: toNumber }) componentId?: number;

  // Together they name the field: no two fields of a site share all of them.
  @Input({ transform: (value: unknown) => value === undefined || isTrueOrOne(value) }) autoSave = true;
  @Input() contextLevel?: string;
  @Input({ transform: toNumber }) contextInstanceId?: number;
  @Input() elementId?: string;
  @Input() draftExtraParams?: Record<string, unknown>;

  @Output() readonly contentChanged = new EventEmitter<string | null>();

  protected readonly tools = TOOLS;
  protected rteEnabled = false;

  @ViewChild('editor', { static: true }) private readonly editor!: ElementRef<HTMLElement>;
  @ViewChild('textarea', { static: true }) private readonly textarea!: ElementRef<HTMLTextAreaElement>;
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private subscription?: Subscription;

  async ngOnInit(): Promise<void> {
    this.show(this.control.value);
    this.subscription = this.control.valueChanges.subscribe(value => this.show(value));
    this.rteEnabled = await this.domUtils.isRichTextEditorEnabled();
  }

  ngOnDestroy(): void {
    this.subscription?.unsubscribe();
  }

  /** Takes over what was typed. */
  onChange(): void {
    const { nativeElement: editor } = this.editor;
    const { nativeElement: textarea } = this.textarea;
    const isBlank = !(this.rteEnabled ? editor.textContent : textarea.value)?.trim();
    const value = this.rteEnabled ? editor.innerHTML : textarea.value;
    if (isBlank && this.rteEnabled) {
      // What is left of an emptied text would hide the placeholder.
      editor.replaceChildren();
    }
    if (this.rteEnabled) {
      textarea.value = isBlank ? '' : value;
    }
    this.control.setValue(isBlank ? '' : value, { emitEvent: false });
    this.control.markAsDirty();
    this.contentChanged.emit(this.control.value);
  }

  toggleEditor(): void {
    this.show(this.control.value);
    this.rteEnabled = !this.rteEnabled;
  }

  protected runTool(event: Event, { command, value }: Tool): void {
    event.preventDefault();
    this.editor.nativeElement.focus();
    document.execCommand(command, false, value);
    this.onChange();
  }

  /** Other programs bring their looks along, and pages more than that. */
  protected paste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain');
    if (text) {
      event.preventDefault();
      document.execCommand('insertText', false, text);
    }
  }

  private show(value: string | null): void {
    this.editor.nativeElement.innerHTML = cleanHtml(value ?? '');
    this.textarea.nativeElement.value = value ?? '';
  }
}
