import { makeButton } from './elements';

export interface CoreTooltip {
  content: string;
  /** Whether the content is HTML. */
  html: boolean;
}

/** How a site marks what explains something: with a short text, or with more that stands in a box of its own. */
const TOOLTIPS = ['tooltip', 'popover'].map(kind => `[data-toggle=${kind}], [data-bs-toggle=${kind}]`).join();
/** A tap on these has a purpose already. */
const BUSY = 'a[href]:not([href^="#"]), input, select, textarea, [type=submit]';

/** Lets elements explain themselves when they are tapped: no finger can stay over them. */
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
