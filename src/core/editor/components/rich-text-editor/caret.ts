import type { CoreEditorStyle } from '../toolbar/tools';

/** Number of characters before the caret. */
export function getCurrentCursorPosition(parent: Node): number {
  const { focusNode, focusOffset } = getSelection()!;
  if (!parent.contains(focusNode)) {
    return -1;
  }
  const before = document.createRange();
  before.selectNodeContents(parent);
  before.setEnd(focusNode!, focusOffset);

  return before.toString().length;
}

export function setCurrentCursorPosition(parent: Node, position: number): void {
  const texts = document.createTreeWalker(parent, NodeFilter.SHOW_TEXT);
  let left = position;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (left <= text.length) {
      getSelection()!.collapse(text, left);

      return;
    }
    left -= text.length;
  }
}

/** The formats of the selected text. */
export function readStyles(): Record<CoreEditorStyle, boolean> {
  const isOn = (command: string): boolean => document.queryCommandState(command);
  const block = document.queryCommandValue('formatBlock').toLowerCase();

  return {
    b: isOn('bold'),
    i: isOn('italic'),
    u: isOn('underline'),
    strike: isOn('strikethrough'),
    p: block === 'p',
    h3: block === 'h3',
    h4: block === 'h4',
    h5: block === 'h5',
    ul: isOn('insertUnorderedList'),
    ol: isOn('insertOrderedList'),
  };
}
