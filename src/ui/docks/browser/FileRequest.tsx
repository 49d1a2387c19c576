import { useEffect, useRef } from "react";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";

interface FileRequestProps {
  allowsSeveral: boolean;
  /** Gets none when the owner thinks better of it. */
  onFiles: (files: File[]) => void;
}

/** Lets the owner choose the files that a page asks for. */
export function FileRequest({ allowsSeveral, onFiles }: FileRequestProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Only after a click of the owner's own may the list of files open by itself.
    if (navigator.userActivation.isActive) input.current?.click();
  }, []);

  return (
    <div className="absolute inset-x-3 top-3 mx-auto max-w-96">
      <Card
        tone="waiting"
        title={allowsSeveral ? "This page asks for files" : "This page asks for a file"}
        buttons={
          <>
            <Button onClick={() => onFiles([])}>Cancel</Button>
            <Button kind="primary" onClick={() => input.current?.click()}>
              Choose
            </Button>
          </>
        }
      />
      <input
        ref={input}
        type="file"
        hidden
        multiple={allowsSeveral}
        onChange={(event) => onFiles([...(event.currentTarget.files ?? [])])}
      />
    </div>
  );
}
