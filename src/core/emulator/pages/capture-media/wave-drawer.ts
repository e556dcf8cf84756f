/** Draws the recorded sound as a wave, so that the user sees that recording works. */
export class WaveDrawer {
  private readonly context = new AudioContext();
  private readonly analyser = this.context.createAnalyser();
  private readonly samples: Uint8Array<ArrayBuffer>;
  private frame = 0;

  constructor(
    stream: MediaStream,
    private readonly canvas: HTMLCanvasElement,
  ) {
    this.analyser.fftSize = 2048;
    this.samples = new Uint8Array(this.analyser.frequencyBinCount);
    this.context.createMediaStreamSource(stream).connect(this.analyser);
  }

  start(): void {
    cancelAnimationFrame(this.frame);
    this.frame = requestAnimationFrame(() => this.start());
    this.draw();
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
    void this.context.close();
  }

  private draw(): void {
    const { width, height } = this.canvas;
    const pen = this.canvas.getContext('2d')!;
    this.analyser.getByteTimeDomainData(this.samples);
    pen.clearRect(0, 0, width, height);
    pen.strokeStyle = getComputedStyle(this.canvas).color;
    pen.lineWidth = 2;
    pen.beginPath();
    this.samples.forEach((sample, i) =>
      pen.lineTo((i / (this.samples.length - 1)) * width, (sample / 256) * height),
    );
    pen.stroke();
  }
}
