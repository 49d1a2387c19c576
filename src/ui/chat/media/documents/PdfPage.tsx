/*
 * Draws one page of a PDF while its frame is near the view, and empties the frame when it is not.
 * The observer in PdfPage makes a PageDrawing when the frame comes near and ends it when the frame
 * moves away or the component goes. A drawing serves once: after its end a new one is made for the
 * next approach. The frame takes its height from the ratio, so it keeps its place in the list even
 * when empty.
 */
import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from "pdfjs-dist";
import { useEffect, useRef, useState } from "react";
import "./pdf-page.css";

interface PdfPageProps {
  pdf: PDFDocumentProxy;
  number: number;
  /** Height by width of the first page: others mostly share it. */
  firstRatio: number;
}

/** One page as a picture, with its text over it, unseen, to be marked and copied. */
export function PdfPage({ pdf, number, firstRatio }: PdfPageProps) {
  const frame = useRef<HTMLDivElement>(null);
  const [ratio, setRatio] = useState(firstRatio);

  useEffect(() => {
    const element = frame.current;
    if (!element) return;
    let drawing: PageDrawing | null = null;
    // The drawing is handed over as a parameter because the outer variable may be null, or hold a
    // newer drawing, by the time the page has been fetched.
    async function draw(current: PageDrawing) {
      const page = await pdf.getPage(number);
      const { width, height } = page.getViewport({ scale: 1 });
      // Corrects the guess for a page of another shape: 595 by 842 gives about 1.415, so a frame
      // 600 wide becomes about 849 high.
      setRatio(height / width);
      await current.draw(page);
    }
    const watch = new IntersectionObserver(
      ([entry]) => {
        // The pictures of a long document would fill the memory, so only those near the view are kept.
        if (!entry?.isIntersecting) {
          drawing?.end();
          drawing = null;
        } else if (!drawing) {
          drawing = new PageDrawing(element);
          // Cancelling a render makes its promise reject, so a page that is scrolled away in the
          // middle of its drawing ends up here as a matter of course.
          draw(drawing).catch(() => {});
        }
      },
      { scrollMargin: "1000px" },
    );
    watch.observe(element);
    return () => {
      watch.disconnect();
      drawing?.end();
    };
  }, [pdf, number]);

  return <div ref={frame} style={{ aspectRatio: `1 / ${ratio}` }} className="relative w-full overflow-hidden rounded-inner bg-strong" />;
}

class PageDrawing {
  readonly #frame: HTMLElement;
  #task: RenderTask | null = null;
  #hasEnded = false;

  constructor(frame: HTMLElement) {
    this.#frame = frame;
  }

  async draw(page: PDFPageProxy): Promise<void> {
    const { TextLayer } = await import("./pdf-library.ts");
    // The frame may have moved away while the library was loading. Without this check a canvas
    // would be put into a frame that end() has already emptied.
    if (this.#hasEnded) return;
    const scale = this.#frame.clientWidth / page.getViewport({ scale: 1 }).width;
    const canvas = document.createElement("canvas");
    // The canvas counts device pixels while its class fits it to the frame: a page 600 wide in a
    // frame of 900 has scale 1.5, and at a pixel ratio of 2 the canvas is 1800 wide. The text
    // layer works in CSS pixels and so takes the scale without that ratio.
    const viewport = page.getViewport({ scale: scale * devicePixelRatio });
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    canvas.className = "block size-full";
    canvas.ariaHidden = "true";
    const text = document.createElement("div");
    text.className = "pdf-text";
    text.style.setProperty("--total-scale-factor", String(scale));
    this.#frame.replaceChildren(canvas, text);
    this.#task = page.render({ canvas, viewport });
    await this.#task.promise;
    const layer = { textContentSource: page.streamTextContent(), container: text, viewport: page.getViewport({ scale }) };
    await new TextLayer(layer).render();
  }

  end(): void {
    // The flag stops a draw that hasn't begun to render, and cancel stops one that has; either can
    // be the case here.
    this.#hasEnded = true;
    this.#task?.cancel();
    this.#frame.replaceChildren();
  }
}
