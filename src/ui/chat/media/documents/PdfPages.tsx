/*
 * Opens a PDF and lists its pages. The effect loads the library only when it is needed, opens the
 * address, and measures the first page before anything is stored, so that each PdfPage starts with
 * a likely height. All pages share the one opened document, which is destroyed when the address
 * changes or the component goes.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { useEffect, useState } from "react";
import { Skeleton } from "../../../kit/signs/Skeleton.tsx";
import { DocumentNote } from "./DocumentNote.tsx";
import { PdfPage } from "./PdfPage.tsx";

interface OpenedPdf {
  pdf: PDFDocumentProxy;
  /** Height by width of the first page; most others share it. */
  ratio: number;
}

/** A document's pages one below the other, each drawn as it comes near. */
export function PdfPages({ address }: { address: string }) {
  const [opened, setOpened] = useState<OpenedPdf | "failed" | null>(null);

  useEffect(() => {
    let isLeft = false;
    let close = () => {};
    async function open() {
      const { openPdf } = await import("./pdf-library.ts");
      // Left while the library was loading: no document has been opened, so there is nothing to
      // close.
      if (isLeft) return;
      const loading = openPdf(address);
      // Set before the next await, so that leaving in the middle of loading destroys the task as
      // well.
      close = () => void loading.destroy();
      const pdf = await loading.promise;
      // Pages are counted from 1 in pdf.js, which is also why the list below passes index + 1.
      const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
      if (!isLeft) setOpened({ pdf, ratio: height / width });
    }
    open().catch((error: unknown) => {
      // Destroying a task that is still loading rejects its promise; that is a departure and not a
      // failure to show.
      if (isLeft) return;
      console.error("[DaraVor Media] a document can't be shown", error);
      setOpened("failed");
    });
    return () => {
      isLeft = true;
      close();
    };
  }, [address]);

  if (opened === "failed") {
    return <DocumentNote>This document can’t be shown here. Download it to open it in its own program.</DocumentNote>;
  }
  if (!opened) return <Skeleton className="aspect-[1/1.414] w-full" />;
  const { pdf, ratio } = opened;
  return (
    <ol className="flex flex-col gap-3">
      {Array.from({ length: pdf.numPages }, (_, index) => (
        <li key={index}>
          <PdfPage pdf={pdf} number={index + 1} firstRatio={ratio} />
        </li>
      ))}
    </ol>
  );
}
