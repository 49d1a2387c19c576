import { FileText as FileTextIcon, Table } from "lucide-react";
import { useState } from "react";
import { nameOfSource } from "../media-address.ts";
import { MediaCard } from "../MediaCard.tsx";
import { DocumentDialog } from "./DocumentDialog.tsx";
import { isTable } from "./FileText.tsx";

interface DocumentCardProps {
  kind: "pdf" | "file";
  address: string;
  title: string;
}

/** A document in one line; a click shows it. */
export function DocumentCard({ kind, address, title }: DocumentCardProps) {
  const [isOpen, setIsOpen] = useState(false);
  // A title like "Sales" doesn't say that it is a table, and no program opens what is saved under it.
  const fileName = (endingOf(title) ? title : nameOfSource(address)) || title || "document";
  return (
    <>
      <MediaCard
        icon={isTable(fileName) ? Table : FileTextIcon}
        title={title || "Document"}
        note={kind === "pdf" ? "PDF" : (endingOf(fileName) ?? "Text")}
        labelInText="Preview"
        onOpen={() => setIsOpen(true)}
      />
      <DocumentDialog kind={kind} address={address} fileName={fileName} isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}

function endingOf(name: string): string | undefined {
  return /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]?.toUpperCase();
}
