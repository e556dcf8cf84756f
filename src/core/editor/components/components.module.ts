import { CoreEditorRichTextEditorComponent } from './rich-text-editor/core-editor-rich-text-editor';

/** What the pages of site plugins can use to have texts written. */
export const CoreEditorComponentsModule = [CoreEditorRichTextEditorComponent];
