/*
 * Opens the browser's file picker through a hidden input that the visible button clicks, and hands
 * the chosen files to ingestComposerFiles.
 */
import { Paperclip } from "lucide-react";
import { useRef } from "react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { ingestComposerFiles } from "../attachments/ingest-files.ts";
import { focusComposer } from "./focus-composer.ts";

export function AttachFilesButton() {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <IconButton icon={Paperclip} label="Attach files" onClick={() => input.current?.click()} />
      <input
        ref={input}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // Spread into an array first, because clearing the value below also empties the input's
          // own selection.
          void ingestComposerFiles([...(currentTarget.files ?? [])]);
          // Else choosing the same file again would go unnoticed.
          currentTarget.value = "";
          focusComposer();
        }}
      />
    </>
  );
}
