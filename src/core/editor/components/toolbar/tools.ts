/** The formats that a selected text can have. */
export type CoreEditorStyle = 'b' | 'i' | 'u' | 'strike' | 'p' | 'h3' | 'h4' | 'h5' | 'ul' | 'ol';

export interface CoreEditorTool {
  /** Translation key. */
  title: string;
  icon: string;
  /** Shown beside the icon. */
  digit?: number;
  /** The browser's command, the name of a block element, or an action of the editor itself. */
  command: string;
  /** "block" if the command is the name of a block element, otherwise the format that it switches. */
  parameters?: string;
  /** The format for which the button is shown as pressed. */
  style?: CoreEditorStyle;
}

export const TOGGLE = 'toggle';
export const HIDE = 'hide';

export const TOOLS: readonly CoreEditorTool[] = [
  { title: 'core.editor.bold', icon: 'fa-bold', command: 'bold', parameters: 'b', style: 'b' },
  { title: 'core.editor.italic', icon: 'fa-italic', command: 'italic', parameters: 'i', style: 'i' },
  { title: 'core.editor.underline', icon: 'fa-underline', command: 'underline', parameters: 'u', style: 'u' },
  {
    title: 'core.editor.strike',
    icon: 'fa-strikethrough',
    command: 'strikethrough',
    parameters: 'strike',
    style: 'strike',
  },
  { title: 'core.editor.p', icon: 'fa-paragraph', command: 'p', parameters: 'block', style: 'p' },
  { title: 'core.editor.h3', icon: 'fa-header', digit: 3, command: 'h3', parameters: 'block', style: 'h3' },
  { title: 'core.editor.h4', icon: 'fa-header', digit: 4, command: 'h4', parameters: 'block', style: 'h4' },
  { title: 'core.editor.h5', icon: 'fa-header', digit: 5, command: 'h5', parameters: 'block', style: 'h5' },
  { title: 'core.editor.unorderedlist', icon: 'fa-list-ul', command: 'insertUnorderedList', style: 'ul' },
  { title: 'core.editor.orderedlist', icon: 'fa-list-ol', command: 'insertOrderedList', style: 'ol' },
  { title: 'core.editor.clear', icon: 'fa-eraser', command: 'removeFormat' },
  { title: 'core.editor.toggle', icon: 'fa-code', command: TOGGLE },
  { title: 'core.editor.hidetoolbar', icon: 'fa-close', command: HIDE },
];
