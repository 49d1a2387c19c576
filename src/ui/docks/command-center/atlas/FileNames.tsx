/*
 * Folds file names away under a label with their count, such as "Files (3)", and renders nothing
 * for an empty list.
 */
import { Fold } from "../../../kit/layout/Fold.tsx";

export function FileNames({ label, files }: { label: string; files: readonly string[] }) {
  if (files.length === 0) return null;
  return (
    <Fold label={`${label} (${files.length})`}>
      <ul className="-mt-2 pb-2 pl-5 font-mono text-code text-soft">
        {files.map((file) => <li key={file} className="wrap-anywhere">{file}</li>)}
      </ul>
    </Fold>
  );
}
