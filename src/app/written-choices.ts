import { escapeHTML } from '@providers/utils/text/escape';

const SELECT = 'ion-select';

interface SelectMethods {
  getText(isMarkup?: boolean): string;
  wrapSelectTextNodes(html: string): string;
}

/**
 * Where dialogs may show markup, the framework also takes the text of the chosen option for some, and would run what stands in
 * it. Options are names that other people and sites have given: they are shown as they were written.
 */
export function showChoicesAsWritten(): void {
  const known = customElements.get(SELECT);
  if (known) {
    takeTextsAsWritten(known.prototype);

    return;
  }
  const { define } = customElements;
  customElements.define = function (name, element, options) {
    if (name === SELECT) {
      takeTextsAsWritten(element.prototype);
    }
    define.call(this, name, element, options);
  };
}

function takeTextsAsWritten(select: SelectMethods): void {
  const { getText } = select;
  select.getText = function () {
    return getText.call(this);
  };
  select.wrapSelectTextNodes = escapeHTML;
}
