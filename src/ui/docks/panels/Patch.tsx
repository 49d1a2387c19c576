import { DiffLine } from "../../kit/layout/DiffLine.tsx";

const signs = { "+": "added", "-": "removed", " ": "unchanged" } as const;

/** What has changed in a file, by its lines; "" for one that is no text. */
export function Patch({ patch }: { patch: string }) {
  if (!patch) return <p className="pb-2 pl-5 text-soft">There are no lines to show.</p>;
  return (
    <div className="mt-1 mb-2 overflow-hidden rounded-control border border-line bg-window py-1 font-mono text-code">
      {patch.trimEnd().split("\n").map((line, index) => {
        const type = signs[line.charAt(0) as keyof typeof signs];
        if (type) return <DiffLine key={index} type={type} text={line.slice(1)} />;
        const start = Number(/^@@ -\d+(?:,\d+)? \+(\d+)/.exec(line)?.[1]);
        if (start <= 1) return null;
        return (
          <p key={index} className="my-1 border-y border-line bg-raised px-3 font-sans text-label text-soft first:-mt-1 first:border-t-0 last:-mb-1 last:border-b-0">
            {start ? `From line ${start}` : line.replace(/^\\ /, "")}
          </p>
        );
      })}
    </div>
  );
}
