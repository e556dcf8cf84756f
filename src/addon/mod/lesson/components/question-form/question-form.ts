import { Component, ElementRef, EventEmitter, Input, OnInit, Output, ViewChild } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonInput } from '@ionic/angular/ion-input';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreEditorRichTextEditorComponent } from '@core/editor/components/rich-text-editor/core-editor-rich-text-editor';
import { readWords } from '@providers/utils/text/html';
import { AddonModLessonProvider } from '../../providers/lesson';
import type { AddonModLessonControls, AddonModLessonQuestion } from '../../providers/page-form';

/** A question of a lesson with its form. */
@Component({
  selector: 'addon-mod-lesson-question-form',
  templateUrl: './question-form.html',
  styleUrl: './question-form.scss',
  imports: [
    CoreEditorRichTextEditorComponent,
    IonCheckbox,
    IonInput,
    IonRadio,
    IonRadioGroup,
    IonSelect,
    IonSelectOption,
    PAGE_PARTS,
    ReactiveFormsModule,
  ],
})
export class AddonModLessonQuestionFormComponent implements OnInit {
  @Input({ required: true }) question!: AddonModLessonQuestion;
  @Input({ required: true }) controls!: AddonModLessonControls;
  /** HTML. */
  @Input() contents = '';
  @Input({ required: true }) cmId!: number;
  /** Distinguishes the draft of an essay from those of other pages and retakes. */
  @Input({ required: true }) draftParams!: Record<string, number>;
  @Output() readonly submitted = new EventEmitter<Event>();

  @ViewChild('form') readonly form?: ElementRef<HTMLFormElement>;
  protected readonly component = AddonModLessonProvider.COMPONENT;
  /** The accessible name of each row's choices. */
  protected names: string[] = [];

  ngOnInit(): void {
    this.names = (this.question.rows ?? []).map(({ text }) => readWords(text, true));
  }
}
