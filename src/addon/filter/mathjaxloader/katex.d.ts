declare module 'katex/contrib/auto-render' {
  interface Options {
    delimiters?: { left: string; right: string; display: boolean }[];
    /** Hears of what could not be drawn, which stays as it was. */
    errorCallback?(message: string, error: Error): void;
  }

  export default function renderMathInElement(element: HTMLElement, options?: Options): void;
}
