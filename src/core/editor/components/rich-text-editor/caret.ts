/** How many characters stand before the caret. */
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
