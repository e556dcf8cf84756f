import { ElementRef, Injector, Type, runInInjectionContext } from '@angular/core';
import { loadIconFont } from '@components/icon/icon-font';
import { injectPageStack } from '@components/split-view/page-stack';
import { scopeStyles } from '@components/style/scope-styles';
import { isLocalFileUrl } from '@providers/file/local-url';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { isOnlineUrl, restrictFrame } from '@providers/utils/iframe/frame';
import { CoreExternalContentDirective } from '../external-content';
import { CoreLinkDirective } from '../link';
import { adaptColors, boxWideElements, fitPlayer } from './appearance';

interface TextOwner {
  readonly siteId?: string;
  readonly component?: string;
  readonly componentId?: string | number;
  readonly adaptImg: boolean;
  addExternalContent(element: Element): void;
  addMediaAdaptClass(element: Element): void;
  adaptImage(image: Element): void;
}

/** Prepares the elements of a site's text before they are shown. */
export class ContentTreatment {
  constructor(private readonly injector: Injector) {}

  treat(container: HTMLElement, owner: TextOwner): void {
    // Before the links, which many of them are too.
    this.injector.get(CoreDomUtilsProvider).treatTooltips(container);

    for (const link of container.querySelectorAll('a[*|href], area[href]')) {
      const hasNoAddress = !(link.getAttribute('href') ?? link.getAttribute('xlink:href'));
      if (hasNoAddress) {
        // It would lead to the app's own address, and so load the app anew.
        link.removeAttribute('xlink:href');
      }
      if (hasNoAddress || isLocalFileUrl(link.getAttribute('href'))) {
        // Files on the device are none of the text's business, until one of them is the copy of a file of the site.
        link.removeAttribute('href');
      }
      const directive = this.createOn(CoreLinkDirective, link);
      directive.capture = true;
      directive.ngOnInit();
    }

    this.treatFrames(container);
    scopeStyleSheets(container);

    for (const element of container.querySelectorAll(
      'a, img, audio, video, source, track, [style*="url("]',
    )) {
      owner.addExternalContent(element);
    }

    if (owner.adaptImg) {
      container.querySelectorAll('img').forEach(image => {
        owner.addMediaAdaptClass(image);
        owner.adaptImage(image);
      });
      container.querySelectorAll('audio, video, iframe, object, embed').forEach(media => {
        owner.addMediaAdaptClass(media);
      });
      container.querySelectorAll('iframe').forEach(fitPlayer);
    }
    boxWideElements(container);
    adaptColors(container);

    if (container.querySelector('.fa')) {
      loadIconFont();
    }

    for (const form of container.querySelectorAll('form')) {
      // The app itself must not go where a form is sent, nor be found from there.
      form.target = '_blank';
      form.rel = 'noopener';
    }
  }

  addExternalContent(element: Element, owner: TextOwner): CoreExternalContentDirective {
    const address = (name: string): string | undefined => element.getAttribute(name) ?? undefined;
    const directive = this.createOn(CoreExternalContentDirective, element);
    directive.component = owner.component;
    directive.componentId = owner.componentId;
    directive.siteId = owner.siteId;
    directive.src = address('src');
    directive.href = address('href');
    directive.targetSrc = address('target-src');
    directive.poster = address('poster');
    directive.ngAfterViewInit();

    return directive;
  }

  private treatFrames(container: HTMLElement): void {
    const nav = runInInjectionContext(this.injector, injectPageStack);
    const frames = this.injector.get(CoreIframeUtilsProvider);

    for (const frame of container.querySelectorAll<HTMLIFrameElement>('iframe, frame, object, embed')) {
      if (['src', 'data'].some(name => isLocalFileUrl(frame.getAttribute(name)))) {
        // Its scripts would run as the app itself.
        frame.remove();
      } else {
        frames.treatFrame(restrict(frame), false, nav);
      }
    }
  }

  /** Makes a directive on an element that no template knows. */
  private createOn<T>(directive: Type<T>, element: Element): T {
    return Injector.create({
      parent: this.injector,
      providers: [
        { provide: ElementRef, useValue: new ElementRef(element) },
        { provide: directive, deps: [] },
      ],
    }).get(directive);
  }
}

/** Only an `iframe` can be kept from taking the place of the app, so it stands in for the other kinds. */
function restrict(element: HTMLElement): HTMLElement {
  const address = element.getAttribute('src') || element.getAttribute('data') || '';
  if (!isOnlineUrl(address)) {
    return element;
  }
  const isFrame = element instanceof HTMLIFrameElement;
  const frame = isFrame ? element : document.createElement('iframe');
  restrictFrame(frame, address);
  if (!isFrame) {
    for (const name of ['id', 'class', 'style', 'title', 'width', 'height']) {
      const value = element.getAttribute(name);
      if (value !== null) {
        frame.setAttribute(name, value);
      }
    }
    frame.src = address;
    element.replaceWith(frame);
  }

  return frame;
}

/** The style sheets of a text are for the text, not for the app around it. */
function scopeStyleSheets(container: HTMLElement): void {
  const styles = [...container.querySelectorAll('style')];
  styles.forEach(style => (style.textContent = scopeStyles(style.textContent ?? '')));
  container.prepend(...styles);
}
