/** Whether the browser itself keeps rules to a part of the page. Safari does since its version 17.4. */
export function knowsScopes(): boolean {
  return 'CSSScopeRule' in window;
}

/**
 * Keeps rules to a part of the page where the browser doesn't: by a selector in front of theirs. Rules inside others go, since they
 * may ask for what lies around the part.
 *
 * @param part A selector of the part. "&" stands for it in the rules.
 */
export function scopePlainly(owner: CSSStyleSheet | CSSGroupingRule, part: string): void {
  // From the end, since the others move up.
  for (let index = owner.cssRules.length - 1; index >= 0; index--) {
    const rule = owner.cssRules[index];
    if (rule instanceof CSSGroupingRule) {
      scopePlainly(rule, part);
    } else if (rule instanceof CSSStyleRule ? !scopeRule(rule, part) : !isNamedApart(rule)) {
      owner.deleteRule(index);
    }
  }
}

/** What else there is holds for the whole page. Only animations and fonts at the top of a sheet have got names of their own. */
function isNamedApart(rule: CSSRule): boolean {
  return !rule.parentRule && (rule instanceof CSSKeyframesRule || rule instanceof CSSFontFaceRule);
}

/** Answers whether it reaches nothing else now. */
function scopeRule(rule: CSSStyleRule, part: string): boolean {
  while (rule.cssRules.length) {
    rule.deleteRule(0);
  }
  const selectors = splitSelectors(rule.selectorText).flatMap(selector => {
    const [, inside] = /^\s*&(|\s*>[^]*|\s+[^+~][^]*)$/.exec(selector) ?? [];
    if (inside === undefined && /^\s*&/.test(selector)) {
      // What stands beside the part isn't in it.
      return [];
    }

    return part + (inside ?? ` ${selector}`);
  });
  const before = rule.selectorText;
  rule.selectorText = selectors.join();

  return rule.selectorText !== before;
}

/** Commas also stand in brackets and quotation marks. */
function splitSelectors(list: string): string[] {
  const selectors = [''];
  let depth = 0;
  for (const [part] of list.matchAll(/\\[^]|"(?:\\[^]|[^"\\])*"|[^]/g)) {
    if (part === ',' && !depth) {
      selectors.push('');
    } else {
      depth += Number('(['.includes(part)) - Number(')]'.includes(part));
      selectors[selectors.length - 1] += part;
    }
  }

  return selectors;
}
