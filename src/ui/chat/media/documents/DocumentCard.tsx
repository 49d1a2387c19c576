import { FileText as FileTextIcon, Table } from "lucide-react";
import { useState } from "react";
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
  const ending = /\.([a-z0-9]{1,5})$/i.exec(title)?.[1]?.toUpperCase();
  return (
    <>
      <MediaCard
        icon={isTable(title) ? Table : FileTextIcon}
        title={title || "Document"}
        note={kind === "pdf" ? "PDF" : (ending ?? "Text")}
        labelInText="Preview"
        onOpen={() => setIsOpen(true)}
      />
      <DocumentDialog kind={kind} address={address} fileName={title || "document"} isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}
