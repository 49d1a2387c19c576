import { ProjectChoice } from "../../frame/ProjectChoice.tsx";
import { SettingsButton, SwapPanesButton } from "../../frame/header-buttons.tsx";
import { SpendPill } from "../../frame/SpendPill.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { describeLoad } from "./host-status.ts";
import { useHostStatus } from "./use-host-status.ts";

/** A tablet's part of the header: it may be far from the machine that does the work. */
export function TabletTopBar() {
  const { label, tone, sample } = useHostStatus();
  return (
    <>
      <ProjectChoice />
      <span className="flex min-w-0 flex-1 items-center justify-end gap-2 px-1">
        <span className="hidden truncate text-label text-soft tabular-nums @min-[760px]:block">{describeLoad(sample)}</span>
        <span className="hidden @min-[620px]:inline-flex">
          <Pill tone={tone}>{label}</Pill>
        </span>
      </span>
      <SpendPill />
      <SwapPanesButton />
      <SettingsButton />
    </>
  );
}
