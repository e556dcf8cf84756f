import { AfterViewChecked, Component, ElementRef, Input, OnInit, inject } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

/** The translation key for each validator. Limits have none: their text names the limit. */
const DEFAULT_MESSAGES: Record<string, string> = {
  required: 'core.required',
  email: 'core.login.invalidemail',
  date: 'core.login.invaliddate',
  datetime: 'core.login.invaliddate',
  datetimelocal: 'core.login.invaliddate',
  time: 'core.login.invalidtime',
  url: 'core.login.invalidurl',
  max: '',
  min: '',
};

const FIELDS = 'input, textarea, [role=checkbox], [role=textbox]';

let lastId = 0;

/** The errors of the form field that stands before it. Readers hear them when they come to the field. */
@Component({
  selector: 'core-input-errors',
  templateUrl: './input-errors.html',
  styleUrl: './input-errors.scss',
  imports: [TranslatePipe],
})
export class CoreInputErrorsComponent implements OnInit, AfterViewChecked {
  @Input('control') formControl?: AbstractControl | null;
  /** The text for each validator's key. Missing ones are added. */
  @Input() errorMessages?: Record<string, string>;
  /** Shown whatever the control says. */
  @Input() errorText?: string;

  protected readonly id = `core-input-errors-${++lastId}`;
  protected errorKeys: string[] = [];

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly translate = inject(TranslateService);

  ngOnInit(): void {
    if (!this.formControl) {
      return;
    }

    const messages = (this.errorMessages ??= {});
    for (const [key, text] of Object.entries(DEFAULT_MESSAGES)) {
      messages[key] ||= text && this.translate.instant(text);
    }
    this.errorKeys = Object.keys(messages);
  }

  ngAfterViewChecked(): void {
    const field = findFieldBefore(this.element);
    const description = this.element.firstElementChild ? this.id : null;
    if (!field || field.getAttribute('aria-describedby') === description) {
      return;
    }
    if (description) {
      field.setAttribute('aria-describedby', description);
    } else {
      field.removeAttribute('aria-describedby');
    }
  }
}

function findFieldBefore(element: Element): Element | null {
  const before = element.previousElementSibling;

  return before && (before.querySelector(FIELDS) ?? findFieldBefore(before));
}
