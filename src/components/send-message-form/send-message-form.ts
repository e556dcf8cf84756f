import { Component, EventEmitter, Input, Output } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** The box at the foot of a conversation where a message is written and sent. */
@Component({ selector: 'core-send-message-form', template: '' })
export class CoreSendMessageFormComponent {
  @Input() message?: string;
  @Input() placeholder = '';
  @Input({ transform: isTrueOrOne }) showKeyboard = false;
  @Input({ transform: isTrueOrOne }) sendDisabled = false;
  /** The message, ready to be sent. */
  @Output() readonly onSubmit = new EventEmitter<string>();
  @Output() readonly onResize = new EventEmitter<void>();
}
