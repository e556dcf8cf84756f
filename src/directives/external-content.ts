import {
  AfterViewInit,
  Directive,
  ElementRef,
  EventEmitter,
  Input,
  OnChanges,
  Output,
  inject,
} from '@angular/core';
import { CoreSite } from '@classes/site';
import { isLocalFileUrl } from '@providers/file/local-url';
import { CoreFilepoolProvider } from '@providers/filepool';
import type { CoreFilepoolAllowance } from '@providers/filepool/transfers';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { extractUrlsFromCSS } from '@providers/utils/dom/html';
import { changeForScreen } from '@providers/utils/text/as-written';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { isScriptUrl } from '@providers/utils/url/kinds';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { isTooLarge } from './format-text/pictures';
import { setLinkedFile } from './linked-files';

/** Never a frame: a page from the device would run its scripts as the app itself. */
const MEDIA = ['img', 'audio', 'video', 'source', 'track'];
/** Media that may be long: they are fetched only when their size is known and small enough. */
const LONG_MEDIA = ['audio', 'video', 'source'];

/** Shows the local copies of a site's files in place of the online ones, so that they can be seen offline too. */
@Directive({ selector: '[core-external-content]' })
export class CoreExternalContentDirective implements AfterViewInit, OnChanges {
  @Input() siteId?: string;
  @Input() component?: string;
  @Input() componentId?: string | number;
  @Input() src?: string;
  @Input() href?: string;
  @Input('target-src') targetSrc?: string;
  @Input() poster?: string;
  /** Whether students may have chosen the picture. Then it is measured before it is shown. */
  @Input({ transform: isTrueOrOne }) byStudents = false;
  /** What may still be fetched of the files of the same text. Without it, there is no limit. */
  allowance?: CoreFilepoolAllowance;
  /** A picture has loaded, or failed to. */
  @Output() readonly onLoad = new EventEmitter<void>();
  /** A picture is too large for the device, and isn't shown. */
  @Output() readonly onTooLarge = new EventEmitter<void>();

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly filepool = inject(CoreFilepoolProvider);
  private readonly sites = inject(CoreSitesProvider);
  private readonly urlUtils = inject(CoreUrlUtilsProvider);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreExternalContentDirective');

  loaded = false;
  initialized = false;
  private isWaiting = false;
  private treatment = 0;

  ngAfterViewInit(): void {
    void this.checkAndHandleExternalContent();
    this.initialized = true;
  }

  ngOnChanges(): void {
    if (this.initialized) {
      void this.checkAndHandleExternalContent();
    }
  }

  /** Emits `onLoad` once, whatever becomes of the picture. */
  waitForLoad(): void {
    if (this.isWaiting) {
      return;
    }
    this.isWaiting = true;
    const finished = (): void => {
      this.element.removeEventListener('load', finished);
      this.element.removeEventListener('error', finished);
      this.isWaiting = false;
      this.loaded = true;
      this.onLoad.emit();
    };
    this.element.addEventListener('load', finished);
    this.element.addEventListener('error', finished);
  }

  async checkAndHandleExternalContent(): Promise<void> {
    const treatment = ++this.treatment;
    const name = this.element.localName;
    const isMedium = MEDIA.includes(name);
    if (isMedium) {
      // Until it is known where the file can be had, nothing is asked of the site, and no other picture stands for it.
      changeForScreen(this.element, 'src', null, this.src);
      changeForScreen(this.element, 'poster', null, this.poster);
      if (this.byStudents) {
        this.removeOtherSizes();
      }
    }
    const site = await this.sites.getSite(this.siteId).catch(() => undefined);

    await Promise.all([
      name === 'a' && this.link(this.href, treatment, site),
      isMedium && this.replace('src', this.targetSrc || this.src, treatment, site),
      name === 'video' && this.replace('poster', this.poster, treatment, site),
      this.replaceInStyle(treatment, site),
    ]);
  }

  private async link(address: string | undefined, treatment: number, site?: CoreSite): Promise<void> {
    setLinkedFile(this.element, undefined);
    if (!address || isScriptUrl(address)) {
      this.element.removeAttribute('href');

      return;
    }
    this.element.setAttribute('href', address);
    const url = await this.getLocalCopy(address, 'href', site);
    if (treatment === this.treatment) {
      setLinkedFile(this.element, url);
    }
  }

  /** Writes where the file can be had: from the device, or from the site. */
  private async replace(
    attribute: 'src' | 'poster',
    address: string | undefined,
    treatment: number,
    site?: CoreSite,
  ): Promise<void> {
    if (!address) {
      return;
    }
    const url = await this.getLocalCopy(address, attribute, site);
    const isPicture = attribute === 'poster' || this.element.localName === 'img';
    const isShown = !this.byStudents || !isPicture || !(await isTooLarge(url));
    if (treatment !== this.treatment) {
      return;
    }
    if (!isShown) {
      if (attribute === 'src') {
        this.onTooLarge.emit();
      }

      return;
    }
    if (this.element.localName === 'img') {
      if (url !== address) {
        this.removeOtherSizes();
      }
      this.waitForLoad();
    }
    changeForScreen(this.element, attribute, url);
    if (this.element.localName === 'source' && this.element.parentElement instanceof HTMLMediaElement) {
      this.element.parentElement.load();
    }
  }

  /** They have no local copies, and would be shown in its place. */
  private removeOtherSizes(): void {
    for (const element of [
      this.element,
      ...(this.element.parentElement?.querySelectorAll('picture > source') ?? []),
    ]) {
      changeForScreen(element, 'srcset', null);
    }
  }

  private async replaceInStyle(treatment: number, site?: CoreSite): Promise<void> {
    const urls = extractUrlsFromCSS(this.element.getAttribute('style') ?? '');
    const copies = await Promise.all(urls.map(url => this.getLocalCopy(url, 'src', site)));
    if (treatment !== this.treatment || copies.every((copy, i) => copy === urls[i])) {
      return;
    }

    const style = copies.reduce(
      (css, copy, i) => css.replaceAll(urls[i], copy),
      this.element.getAttribute('style') ?? '',
    );
    changeForScreen(this.element, 'style', style);
  }

  private async getLocalCopy(
    url: string,
    attribute: 'src' | 'href' | 'poster',
    site: CoreSite | undefined,
  ): Promise<string> {
    const siteId = site?.getId();
    const isSiteFile =
      this.urlUtils.isDownloadableUrl(url) && (site?.containsUrl(url) || this.urlUtils.isGravatarUrl(url));
    if (!siteId || !isSiteFile || isLocalFileUrl(url)) {
      return url;
    }

    // A place in the file, such as the moment at which a video starts, holds for its copy too.
    const [file, ...place] = url.split(/(?=#)/);
    const getUrl = attribute === 'href' ? 'getUrlByUrl' : 'getSrcByUrl';
    const downloadUnknown =
      attribute === 'poster' || (attribute === 'src' && !LONG_MEDIA.includes(this.element.localName));
    try {
      const copy = await this.filepool[getUrl](
        siteId,
        file,
        this.component,
        this.componentId,
        0,
        true,
        downloadUnknown,
        { allowance: this.allowance },
      );

      return copy + place.join('');
    } catch (error) {
      this.logger.warn('A file has no local copy', error);

      return url;
    }
  }
}
