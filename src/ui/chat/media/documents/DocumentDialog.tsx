/*
 * Shows a document in a wide dialog, with a button to download it and, where the name ends in .md,
 * one to print it. A PDF is handed to PdfPages by its address, while anything else passes through
 * LoadedText, which loads the beginning and gives it to FileText. Printing fetches the address
 * anew, since the text on the screen may be cut short.
 */
import { Download, Printer } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";
import { downloadAddress } from "../../../kit/download-text.ts";
import { Dialog } from "../../../kit/overlays/Dialog.tsx";
import { Skeleton } from "../../../kit/signs/Skeleton.tsx";
import { printLetter } from "../../markdown/letter-page.ts";
import { DocumentNote } from "./DocumentNote.tsx";
import { FileText } from "./FileText.tsx";
import { PdfPages } from "./PdfPages.tsx";
import { useFileText } from "./use-file-text.ts";

interface DocumentDialogProps {
  kind: "pdf" | "file";
  address: string;
  fileName: string;
  isOpen: boolean;
  onClose: () => void;
}

export function DocumentDialog({ kind, address, fileName, isOpen, onClose }: DocumentDialogProps) {
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title={fileName}
      size="wide"
      buttons={
        <>
          {/\.md$/i.test(fileName) && <Button icon={Printer} onClick={async () => printLetter(fileName, await (await fetch(address)).text())}>Print</Button>}
          <Button icon={Download} onClick={() => downloadAddress(fileName, address)}>
            Download
          </Button>
        </>
      }
    >
      {kind === "pdf" ? <PdfPages address={address} /> : <LoadedText address={address} fileName={fileName} />}
    </Dialog>
  );
}

/**
 * Sorts out the three answers of useFileText: "failed" gives a note, null a skeleton, and an
 * object the text. An empty file is an object too, so it gets as far as FileText, which has its
 * own note for it.
 */
function LoadedText({ address, fileName }: { address: string; fileName: string }) {
  const file = useFileText(address);
  if (file === "failed") return <DocumentNote>This file is gone, or can’t be read.</DocumentNote>;
  if (!file) return <Skeleton className="h-[60dvh] w-full" />;
  return <FileText file={file} fileName={fileName} />;
}
