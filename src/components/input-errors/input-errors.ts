import { Component, Input, OnInit, inject } from '@angular/core';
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

/** The errors of one form field. */
@Component({
  selector: 'core-input-errors',
  templateUrl: './input-errors.html',
  styleUrl: './input-errors.scss',
  imports: [TranslatePipe],
})
export class CoreInputErrorsComponent implements OnInit {
  @Input('control') formControl?: AbstractControl | null;
  /** The text for each validator's key. Missing ones are added. */
  @Input() errorMessages?: Record<string, string>;
  /** Shown whatever the control says. */
  @Input() errorText?: string;

  protected errorKeys: string[] = [];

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
}
