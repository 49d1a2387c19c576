/*
 * Shows a normal button in place of the browser's file input, which stays hidden and is clicked
 * through a ref. The chosen files reach `onFiles` as a plain array.
 */
import { Upload } from "lucide-react";
import { useRef } from "react";
import { Button } from "./Button.tsx";

interface FileButtonProps {
  children: string;
  /** Endings or media types, as in `<input accept>`. */
  accept?: string;
  allowsSeveral?: boolean;
  isBusy?: boolean;
  disabled?: boolean;
  onFiles: (files: File[]) => void;
}

export function FileButton({ children, accept, allowsSeveral, isBusy, disabled, onFiles }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button icon={Upload} isBusy={isBusy} disabled={disabled} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        multiple={allowsSeveral}
        onChange={({ currentTarget }) => {
          // Copied into an array before the value is cleared, because clearing also empties the
          // input's own list.
          onFiles([...(currentTarget.files ?? [])]);
          // Else choosing the same file again would go unnoticed.
          currentTarget.value = "";
        }}
      />
    </>
  );
}
