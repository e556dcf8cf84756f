import { NgTemplateOutlet } from '@angular/common';
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonModWorkshopTaskData } from '../../providers/workshop';

interface State {
  icon: string;
  color: string;
  /** Translation key. */
  label?: string;
}

const TO_DO: State = { icon: 'close-circle', color: 'text-danger', label: 'addon.mod_workshop.tasktodo' };
const DONE: State = { icon: 'checkmark-circle', color: 'text-success', label: 'addon.mod_workshop.taskdone' };
const NONE: State = { icon: 'radio-button-off', color: '' };
const STATES: Readonly<Record<string, State>> = {
  '': TO_DO,
  0: TO_DO,
  false: TO_DO,
  info: { icon: 'information-circle', color: 'text-info' },
  1: DONE,
  true: DONE,
};

/** The tasks of a phase. Most of them open on the site. */
@Component({
  selector: 'addon-mod-workshop-tasks',
  templateUrl: './tasks.html',
  styleUrl: './tasks.scss',
  imports: [NgTemplateOutlet, PAGE_PARTS],
})
export class AddonModWorkshopTasksComponent {
  @Input({ required: true }) tasks!: AddonModWorkshopTaskData[];
  /** Whether this is the current phase. */
  @Input() isCurrent = true;
  /** Whether the user can add or change their submission now. */
  @Input() showSubmit = false;
  /** Emits after a tap on the task about the own submission. */
  @Output() readonly submission = new EventEmitter<void>();

  protected isSubmission({ code }: AddonModWorkshopTaskData): boolean {
    return code === 'submit';
  }

  protected isOpen(task: AddonModWorkshopTaskData): boolean {
    return this.isCurrent && (this.showSubmit || !this.isSubmission(task));
  }

  protected getState({ completed }: AddonModWorkshopTaskData): State {
    return STATES[String(completed ?? 'none')] ?? NONE;
  }
}
