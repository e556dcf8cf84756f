import { Component, Input, OnChanges, inject } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { TranslateService } from '@ngx-translate/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { getEnd } from '../../dates';
import { AddonCalendarProvider } from '../../providers/calendar';
import { getDueTime } from '../../providers/reminders';
import { DEFAULT_REMINDER } from '../../providers/stored-events';
import type { AddonCalendarEvent } from '../../records';

interface ShownReminder {
  id: number;
  /** Unix seconds. */
  due: number;
  isDefault: boolean;
}

/** The reminders of an event. Empty if the device doesn't support notifications. */
@Component({
  selector: 'addon-calendar-event-reminders',
  templateUrl: './event-reminders.html',
  imports: [CoreFormatDatePipe, IonCard, PAGE_PARTS],
})
export class AddonCalendarEventRemindersComponent implements OnChanges {
  @Input({ required: true }) event!: AddonCalendarEvent;

  private readonly calendar = inject(AddonCalendarProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  private readonly timeUtils = inject(CoreTimeUtilsProvider);
  private readonly translate = inject(TranslateService);

  protected readonly isAvailable = inject(CoreLocalNotificationsProvider).isAvailable();
  reminders: ShownReminder[] = [];
  /** Unix seconds. */
  currentTime = 0;

  protected get isOver(): boolean {
    return getEnd(this.event) <= this.currentTime;
  }

  ngOnChanges(): void {
    void this.load();
  }

  async addNotificationTime(): Promise<void> {
    const { event } = this;
    const now = this.timeUtils.timestamp();
    const toValue = (time: number): string => this.timeUtils.toDatetimeFormat(time * 1000).slice(0, 16);
    const label = this.translate.instant('core.date');
    const input = {
      name: 'time',
      type: 'datetime-local' as const,
      value: toValue(Math.max(event.timestart, now)),
      min: toValue(now),
      max: toValue(getEnd(event)),
      attributes: { 'aria-label': label },
    };
    let time: number;
    try {
      const values = await this.domUtils.showConfirm(
        { key: 'addon.calendar.setnewreminder' },
        undefined,
        this.translate.instant('core.add'),
        undefined,
        { inputs: [input] },
      );
      time = this.timeUtils.convertToTimestamp(values.time);
    } catch {
      return;
    }
    if (!(time > this.timeUtils.timestamp())) {
      void this.domUtils.showErrorModal('addon.calendar.remindertimeover', true);

      return;
    }
    await this.calendar.addEventReminder(event, time, this.siteId);
    await this.load();
  }

  async cancelNotification(id: number): Promise<void> {
    await this.calendar.deleteEventReminder(id, this.siteId);
    await this.load();
  }

  private async load(): Promise<void> {
    if (!this.isAvailable) {
      return;
    }
    const [reminders, minutes] = await Promise.all([
      this.calendar.getEventReminders(this.event.id, this.siteId),
      this.calendar.getDefaultNotificationTime(this.siteId),
    ]);
    this.currentTime = this.timeUtils.timestamp();
    this.reminders = reminders
      .flatMap(({ id, time }) => {
        const due = getDueTime(this.event, time, minutes);

        return due ? [{ id, due, isDefault: time === DEFAULT_REMINDER }] : [];
      })
      .sort((a, b) => a.due - b.due);
  }
}
