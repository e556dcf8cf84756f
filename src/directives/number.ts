import { Directive, ElementRef, EventEmitter, Input, OnChanges, Output, inject } from '@angular/core';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { writeWithPoint } from '@providers/utils/utils/numbers';

/**
 * Makes an `ion-input` take a number as its reader writes it, in their language: the device may have another one. What is no
 * number stays as it was typed, so that the form can say what is wrong with it.
 */
@Directive({
  selector: 'ion-input[coreNumber]',
  host: { type: 'text', inputmode: 'decimal', '(ionInput)': "read($event.detail.value ?? '')" },
})
export class CoreNumberDirective implements OnChanges {
  @Input({ required: true }) coreNumber?: number | string | null;
  @Output() readonly coreNumberChange = new EventEmitter<number | string>();

  private readonly input: HTMLIonInputElement = inject(ElementRef).nativeElement;
  private readonly utils = inject(CoreUtilsProvider);
  private known?: number | string | null;

  ngOnChanges(): void {
    // What is being typed stays as it is: "3," is 3 by then.
    if (this.coreNumber !== this.known) {
      this.known = this.coreNumber;
      this.input.value = this.utils.formatFloat((this.coreNumber ?? '') as number);
    }
  }

  protected read(text: string): void {
    const number = this.utils.unformatFloat(writeWithPoint(text), true);
    this.known = number === false ? text : number;
    this.coreNumberChange.emit(this.known);
  }
}
