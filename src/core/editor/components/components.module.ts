import { CoreEditorRichTextEditorComponent } from './rich-text-editor/core-editor-rich-text-editor';

/** The editor, for pages of site plugins. */
export const CoreEditorComponentsModule = [CoreEditorRichTextEditorComponent];
