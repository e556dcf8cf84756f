import { ChangeDetectionStrategy, Component, Input, OnChanges, SimpleChanges } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { toNumber } from '@providers/utils/utils/flags';

/** A bar from 0 to 100 with its percentage. */
@Component({
  selector: 'core-progress-bar',
  templateUrl: './progress-bar.html',
  styleUrl: './progress-bar.scss',
  imports: [TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreProgressBarComponent implements OnChanges {
  /** A percentage. A negative one, or a text that isn't a number, hides the bar. */
  @Input({ transform: toNumber }) progress?: number;
  /** What the progress refers to, for screen readers. */
  @Input() label?: string;
  /** Shown beside the bar instead of the number. */
  @Input() text?: string;

  protected percentage = -1;
  protected width = '0%';
  private textSupplied = false;

  ngOnChanges(changes: SimpleChanges<CoreProgressBarComponent>): void {
    if (changes.text && (this.text ?? '') !== '') {
      this.textSupplied = true;
    }
    if (!changes.progress) {
      return;
    }

    const progress = parseInt(String(this.progress), 10);
    this.percentage = progress >= 0 ? progress : -1;
    if (this.percentage >= 0) {
      this.width = `${this.percentage}%`;
      this.text = this.textSupplied ? this.text : String(this.percentage);
    }
  }
}
