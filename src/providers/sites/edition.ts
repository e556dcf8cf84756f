/** The module that only exists in the app of the enterprise edition. Null in the standard app. */
export const YV_PROVIDER: { name: string } | null = null;

/** Whether this is the app of the enterprise edition. */
export function isCalderinApp(provider: { name: string } | null = YV_PROVIDER): boolean {
  return provider?.name === 'AddonBlockProgramsOverviewModule';
}
