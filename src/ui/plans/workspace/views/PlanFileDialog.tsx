/*
 * Reads a file of the project through the shell bridge once a path is given, and shows it in a
 * dialog. The text is kept together with the path it was read for, and the dialog opens only when
 * that is the path now asked for, so one file's text doesn't appear for another path.
 */
import { useEffect, useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { CodeBlock } from "../../../chat/markdown/CodeBlock.tsx";
import { Dialog } from "../../../kit/overlays/Dialog.tsx";

interface PlanFileDialogProps {
  projectPath: string;
  /** Seen from the project's folder; null while none is open. */
  path: string | null;
  onClose: () => void;
}

interface ReadFile {
  path: string;
  text: string;
  /**
   * True also when reading failed or isn't possible here; `text` is then a message, drawn as a
   * paragraph and not as code.
   */
  isMissing: boolean;
}

/** A file that a plan names, as it stands in the project. */
export function PlanFileDialog({ projectPath, path, onClose }: PlanFileDialogProps) {
  const [file, setFile] = useState<ReadFile | null>(null);

  useEffect(() => {
    if (path === null) return;
    // A slow read may end after another file was asked for. The cleanup marks it as outdated, or
    // else it would replace the newer one.
    let isCurrent = true;
    void readFile(projectPath, path).then((read) => isCurrent && setFile(read));
    return () => {
      isCurrent = false;
    };
  }, [projectPath, path]);

  return (
    <Dialog isOpen={path !== null && file?.path === path} onClose={onClose} title={file?.path ?? ""} size="wide">
      {file?.isMissing ? <p className="text-soft">{file.text}</p> : <CodeBlock language={endingOf(file?.path)} code={file?.text ?? ""} isUnclosed={false} />}
    </Dialog>
  );
}

/**
 * Turns a thrown error into a message as well, so the effect above needs no catch of its own.
 */
async function readFile(projectPath: string, path: string): Promise<ReadFile> {
  try {
    const text = await getShellBridge()?.projectReadFile?.(projectPath, path);
    // Both optional calls end in undefined when there is no bridge, or when it has no way to read
    // files.
    if (text === undefined) return { path, text: "Files can only be read where the studio runs on your computer.", isMissing: true };
    const isMissing = text.startsWith("File not found:");
    return { path, text: isMissing ? "This file isn't there yet." : text, isMissing };
  } catch (error) {
    return { path, text: `The file could not be read: ${reasonOf(error)}`, isMissing: true };
  }
}

/**
 * The part after the last dot: "src/a.test.ts" gives "ts". Without a dot lastIndexOf is -1, the
 * slice starts at 0, and the whole path comes back.
 */
function endingOf(path = ""): string {
  return path.slice(path.lastIndexOf(".") + 1);
}
