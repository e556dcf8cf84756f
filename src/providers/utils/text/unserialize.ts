/**
 * Reads the first value of a text in PHP's serialized format. Problems are passed to the callback, as a type directly
 * followed by the message; the result is then the part that could be read, or undefined.
 */
export function unserialize(data: any, logErrorFn?: (message: string) => void): any {
  if (data === undefined) {
    return undefined;
  }

  try {
    return new Reader(String(data), logErrorFn).readValue();
  } catch (error) {
    // Not only the end of the text is caught: deeply nested arrays exceed the call stack.
    logErrorFn?.(error instanceof EndOfText ? error.report : String(error));

    return undefined;
  }
}

class EndOfText {
  constructor(readonly report: string) {}
}

/** Separators are skipped without a check: sites have written them in several ways. */
class Reader {
  private position = 0;

  constructor(
    private readonly text: string,
    private readonly report?: (message: string) => void,
  ) {}

  readValue(): any {
    const type = this.text.charAt(this.position).toLowerCase();
    this.position += 2;

    switch (type) {
      case 'i':
        return parseInt(this.readUntil(';'), 10);
      case 'b':
        return parseInt(this.readUntil(';'), 10) !== 0;
      case 'd':
        return parseFloat(this.readUntil(';'));
      case 'n':
        return null;
      case 's':
        return this.readText();
      case 'a':
        return this.readArray();
      default: {
        const message = `SyntaxErrorUnknown / Unhandled data type(s): ${type}`;
        if (!type) {
          throw new EndOfText(message);
        }
        this.report?.(message);

        return undefined;
      }
    }
  }

  private readText(): string {
    const length = parseInt(this.readUntil(':'), 10);
    this.position++;
    const start = this.position;
    for (let bytes = 0; bytes < length;) {
      const code = this.text.codePointAt(this.position);
      if (code === undefined) {
        throw new EndOfText('SyntaxErrorString length mismatch');
      }
      bytes += utf8Length(code);
      this.position += code > 0xffff ? 2 : 1;
    }
    const text = this.text.slice(start, this.position);
    this.position += 2;

    return text;
  }

  private readArray(): any[] | Record<string, any> {
    const count = parseInt(this.readUntil(':'), 10);
    this.position++;
    const pairs: [key: any, value: any][] = [];
    for (let i = 0; i < count; i++) {
      pairs.push([this.readValue(), this.readValue()]);
    }
    this.position++;

    return pairs.every(([key], index) => key === index)
      ? pairs.map(([, value]) => value)
      : Object.fromEntries(pairs);
  }

  /** Returns the characters before the stop character, and moves behind it. */
  private readUntil(stop: string): string {
    const end = this.text.indexOf(stop, this.position);
    if (end < 0) {
      throw new EndOfText('ErrorInvalid');
    }
    const read = this.text.slice(this.position, end);
    this.position = end + 1;

    return read;
  }
}

/** Half of a surrogate pair counts as three bytes, as on the site. */
function utf8Length(code: number): number {
  return code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
}
