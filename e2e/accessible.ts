import { AxeBuilder } from '@axe-core/playwright';
import { Page, expect } from '@playwright/test';

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

/** Checks what is on screen against the WCAG 2.2 rules of level AA, in the light and in the dark scheme. */
export async function expectAccessible(page: Page): Promise<void> {
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    // Colours that are still changing have contrasts of their own, and buttons whose text is on its way no name.
    await page.waitForFunction(
      () =>
        document
          .getAnimations()
          .every(
            ({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity,
          ) &&
        [...document.querySelectorAll('core-format-text.opacity-hide')].every(
          text => !text.checkVisibility(),
        ),
    );
    // All but the colours is the same in both. The checker's other mode opens a page of its own each time.
    const checker = new AxeBuilder({ page }).setLegacyMode();
    const { violations } = await (
      colorScheme === 'light' ? checker.withTags(RULES) : checker.withRules('color-contrast')
    ).analyze();
    const faults = violations.flatMap(({ id, nodes }) =>
      nodes.map(({ target, failureSummary }) => `${id}: ${target.join(' ')}\n${failureSummary}`),
    );
    expect(faults, `in the ${colorScheme} scheme`).toEqual([]);
  }
}
