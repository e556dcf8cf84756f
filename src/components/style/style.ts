import { Component, ElementRef, Input, OnChanges, inject } from '@angular/core';

/**
 * Applies a style sheet of the site to one part of the page. The browser itself reads the rules below the prefix, so
 * none can reach beyond it.
 */
@Component({ selector: 'core-style', template: '' })
export class CoreStyleComponent implements OnChanges {
  @Input() css?: string;
  /** A selector. */
  @Input() prefix?: string;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  ngOnChanges(): void {
    const style = document.createElement('style');
    style.textContent = this.css ? scopeStyles(this.css, this.prefix ?? '') : '';
    this.element.replaceChildren(style);
  }
}

/** Puts every rule below a selector. Rules that can't be bound to a part of the page are left out. */
export function scopeStyles(css: string, prefix: string): string {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);

  return scopeRules(sheet.cssRules, prefix);
}

function scopeRules(rules: CSSRuleList, prefix: string): string {
  return [...rules]
    .map(rule => {
      if (rule instanceof CSSStyleRule) {
        return `${prefix ? `${prefix} {${nest(rule)}}` : rule.cssText}`;
      }
      if (rule instanceof CSSMediaRule) {
        return `@media ${rule.conditionText} {${scopeRules(rule.cssRules, prefix)}}`;
      }
      if (rule instanceof CSSSupportsRule) {
        return `@supports ${rule.conditionText} {${scopeRules(rule.cssRules, prefix)}}`;
      }

      return rule instanceof CSSKeyframesRule || rule instanceof CSSFontFaceRule ? rule.cssText : '';
    })
    .join('\n');
}

/** A rule for the page as a whole is meant for the whole part. */
function nest(rule: CSSStyleRule): string {
  const selector = rule.selectorText.replace(/(^|,)\s*(?:html|body|:root)(?=[\s,.:#[>+~]|$)/g, '$1 &');
  const declarations = rule.cssText.slice(rule.cssText.indexOf('{'));

  return `${selector} ${declarations}`;
}
