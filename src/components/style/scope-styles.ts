const WHOLE_PAGE = /(^|,)\s*(?:(?:html|:root)[\s>]+)?(?:html|:root|body)(?=[\s,.:#[>+~]|$)/g;

/**
 * Puts a style sheet below a selector or, without one, below the parent of its style element. The browser itself reads
 * the rules, so that none can reach beyond that part of the page.
 */
export function scopeStyles(css: string, selector = ''): string {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  let shared = '';
  let bound = '';
  for (const rule of sheet.cssRules) {
    if (rule instanceof CSSKeyframesRule || rule instanceof CSSFontFaceRule) {
      // Animations and fonts can be named for the whole page only.
      shared += rule.cssText;
    } else {
      bindToPart(rule);
      bound += rule.cssText;
    }
  }

  return `${shared} @scope ${selector && `(${selector})`} { :scope { ${bound} } }`;
}

/** A rule for the page as a whole is meant for the whole part. */
function bindToPart(rule: CSSRule): void {
  if (rule instanceof CSSStyleRule) {
    rule.selectorText = rule.selectorText.replace(WHOLE_PAGE, '$1 &');
  } else if (rule instanceof CSSGroupingRule) {
    [...rule.cssRules].forEach(bindToPart);
  }
}
