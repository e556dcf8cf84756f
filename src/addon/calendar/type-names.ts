/** Translation keys for the names of the event types. */
export const TYPE_NAMES: Readonly<Record<string, string>> = {
  site: 'addon.calendar.typesite',
  category: 'addon.calendar.typecategory',
  course: 'addon.calendar.typecourse',
  group: 'addon.calendar.typegroup',
  user: 'addon.calendar.typeuser',
};
