import { Archive } from "lucide-react";
import { BrandConfig } from "#settings/brand-config.ts";

/** Stands where the archive ends. It names no task: the end of the last one is still below it. */
export function ArchiveNote() {
  return (
    <p className="flex items-center gap-3 pb-3 text-soft before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      <span className="flex items-center gap-1.5" title={`${BrandConfig.assistantName} looks them up when they matter.`}>
        <Archive aria-hidden className="size-3.5" />
        The messages above are archived
      </span>
    </p>
  );
}
