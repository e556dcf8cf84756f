const MODULES =
  'Assign Book Chat Choice Data Feedback Folder Forum Glossary Imscp Label Lesson Lti Page Quiz Resource Scorm ' +
  'Survey Url Wiki Workshop';

/** Names of features in older sites, with their current names. The order matters: some old names begin alike. */
const RENAMES: [old: string, today: string][] = [
  ['$zqLoginEmailSignup', 'CoreLoginEmailSignup'],
  ['$zqSideMenuDelegate', 'CoreMainMenuDelegate'],
  ['$zqCoursesDelegate', 'CoreCourseOptionsDelegate'],
  ['$zqUserDelegate', 'CoreUserDelegate'],
  ['$zqCourseDelegate', 'CoreCourseModuleDelegate'],
  ['_zqCourses', '_CoreCourses'],
  ['_zqaFrontpage', '_CoreSiteHome'],
  ['_zqaGrades', '_CoreGrades'],
  ['_zqaCompetency', '_AddonCompetency'],
  ['_zqaNotifications', '_AddonNotifications'],
  ['_zqaMessages', '_AddonMessages'],
  ['_zqaCalendar', '_AddonCalendar'],
  ['_zqaFiles', '_AddonFiles'],
  ['_zqaParticipants', '_CoreUserParticipants'],
  ['_zqaCourseCompletion', '_AddonCourseCompletion'],
  ['_zqaNotes', '_AddonNotes'],
  ['_zqaBadges', '_AddonBadges'],
  ['files_privatefiles', 'AddonFilesPrivateFiles'],
  ['files_sitefiles', 'AddonFilesSiteFiles'],
  ['files_upload', 'AddonFilesUpload'],
  ...MODULES.split(' ').map((name): [string, string] => [`_zqaMod${name}`, `_AddonMod${name}`]),
  ['remoteAddOn_', 'sitePlugin_'],
];

/** Replaces old names in a site's list of disabled features by the current ones. */
export function treatDisabledFeatures(features: string | undefined): string {
  return RENAMES.reduce((text, [old, today]) => text.replaceAll(old, today), features || '');
}
