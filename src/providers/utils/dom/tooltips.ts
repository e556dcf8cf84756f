import { makeButton } from './elements';

export interface CoreTooltip {
  content: string;
  /** Whether the content is HTML. */
  html: boolean;
}

/** How sites mark elements with an explanation: a short text (tooltip) or a larger box (popover). */
const TOOLTIPS = ['tooltip', 'popover'].map(kind => `[data-toggle=${kind}], [data-bs-toggle=${kind}]`).join();
/** These elements already do something when they are tapped. */
const BUSY = 'a[href]:not([href^="#"]), input, select, textarea, [type=submit]';

/** Shows the tooltip of an element when it is tapped: on a touch screen nothing can hover. */
export function treatTooltips(
  container: Element,
  show: (tooltip: CoreTooltip, event: Event) => Promise<void>,
): void {
  for (const element of container.querySelectorAll<HTMLElement>(TOOLTIPS)) {
    const tooltip = readTooltip(element);
    if (tooltip.content && !element.matches(BUSY)) {
      makeButton(element);
      element.addEventListener('click', event => {
        event.preventDefault();
        event.stopPropagation();
        void show(tooltip, event);
      });
    }
  }
}

function readTooltip({ dataset, title }: HTMLElement): CoreTooltip {
  return {
    content: dataset['content'] || dataset['bsContent'] || title || dataset['bsTitle'] || '',
    html: (dataset['html'] || dataset['bsHtml']) === 'true',
  };
}
