import { OWN_TEXT, asWritten, getOriginal } from '@providers/utils/text/as-written';
import { removeFileKeys } from '@providers/utils/url/file-address';

/** What a selection stands in, and what says more of it than the words alone. */
const AROUND =
  'a, b, code, em, i, s, span, strike, strong, sub, sup, u, ol, ul, table, tbody, thead, tfoot, tr';
/** What nobody means to take along from between two texts. */
const CONTROLS = ':is(button, core-icon, ion-button, ion-icon):not(core-format-text *)';
const EDITOR = '.core-rte-editor';
const FIELDS = 'input, textarea';

/**
 * Lets people take texts along as their authors wrote them. The page shows files by addresses of the device, or by such
 * that hold the key of their reader: whoever pasted them into an answer would give it to everybody.
 */
export function copyTextsAsWritten(): void {
  const take = (event: ClipboardEvent): boolean => {
    const selection = getSelection();
    if (!event.clipboardData || !selection || selection.isCollapsed || isField(event.target)) {
      return false;
    }
    event.preventDefault();
    writeSelection(event.clipboardData, selection);

    return true;
  };
  document.addEventListener('copy', take);
  document.addEventListener('cut', event => {
    if (take(event)) {
      document.execCommand('delete');
    }
  });

  document.addEventListener('dragstart', ({ target, dataTransfer }) => {
    const selection = getSelection();
    if (!dataTransfer || isField(target)) {
      return;
    }
    if (selection && !selection.isCollapsed && selection.containsNode(target as Node, true)) {
      dataTransfer.clearData();
      writeSelection(dataTransfer, selection);
    } else if (target instanceof HTMLImageElement || target instanceof HTMLAnchorElement) {
      const address = getOriginal(target, 'src') || target.getAttribute('src') || target.getAttribute('href');
      dataTransfer.clearData();
      dataTransfer.setData('text/uri-list', removeFileKeys(address ?? ''));
      write(dataTransfer, target, target.cloneNode(true));
    }
  });
}

function isField(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(FIELDS);
}

function writeSelection(data: DataTransfer, selection: Selection): void {
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: common } = range;
  let nodes: Node = range.cloneContents();
  let around = common instanceof Element ? common : common.parentElement;
  for (; around?.matches(AROUND); around = around.parentElement) {
    const outer = around.cloneNode();
    outer.appendChild(nodes);
    nodes = outer;
  }
  data.setData('text/plain', selection.toString());
  write(data, common, nodes);
}

/** @param place Where on the page the nodes were copied. */
function write(data: DataTransfer, place: Node, nodes: Node): void {
  const copy = document.createDocumentFragment();
  copy.append(nodes);
  const element = place instanceof Element ? place : place.parentElement;
  if (!element?.closest(`core-format-text, ${EDITOR}`)) {
    copy.querySelectorAll(CONTROLS).forEach(control => control.remove());
  }
  data.setData('text/html', (element?.closest(EDITOR) ? OWN_TEXT : '') + asWritten(copy));
}
