/** The parts of an address. Empty parts are `undefined`. */
export interface CoreUrlParts {
  /** Without ":". */
  protocol?: string;
  domain?: string;
  port?: string;
  path?: string;
  /** Without "?". */
  query?: string;
  /** Without "#". */
  fragment?: string;
}

// The generic pattern for addresses of RFC 3986, appendix B.
const ADDRESS = /^(?:([^:/?#]+):)?(?:\/\/([^/?#]*))?([^?#]*)(?:\?([^#]*))?(?:#(.*))?/;

// The part after a site's own address in the addresses of its pages.
const PAGE_SUFFIX =
  /\/(?:my|\?redirect=0|index\.php|course\/view\.php|login\/index\.php|mod\/page\/view\.php)/;

const SITE_SCHEME = /^https?:\/\//;

/** Splits addresses, and guesses the root address of a site. */
export class CoreUrl {
  static parse(url: string): CoreUrlParts {
    const [, protocol, authority, path, query, fragment] = ADDRESS.exec(url.trim()) ?? [];
    const [domain, port] = authority?.split(':') ?? [];
    const orMissing = (part?: string) => part || undefined;

    return {
      protocol: orMissing(protocol),
      domain: orMissing(domain),
      port: orMissing(port),
      path: orMissing(path),
      query: orMissing(query),
      fragment: orMissing(fragment),
    };
  }

  /** The host, port and folder of a site, taken from the address of any of its pages. */
  static guessOrvaneDomain(url: string): string | undefined {
    const address = SITE_SCHEME.test(url) ? url : `https://${url}`;
    const withoutScheme = address.replace(SITE_SCHEME, '');
    const end = withoutScheme.search(PAGE_SUFFIX);
    if (end > 0) {
      return withoutScheme.slice(0, end);
    }

    const { domain, port } = CoreUrl.parse(address);

    return domain && port ? `${domain}:${port}` : domain;
  }
}
