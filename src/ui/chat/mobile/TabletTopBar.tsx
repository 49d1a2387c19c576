/*
 * Fills the tablet header with the project choice, the host's state and load, the spend and the
 * buttons. The host's state appears once the header's container is 620px wide, and the load
 * figures at 760px, so in a narrow one the load goes first.
 */
import { ProjectChoice } from "../../frame/ProjectChoice.tsx";
import { CockpitButton, SettingsButton, SwapPanesButton } from "../../frame/header-buttons.tsx";
import { SpendPill } from "../../frame/SpendPill.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { describeLoad } from "./host-status.ts";
import { useHostStatus } from "./use-host-status.ts";

/** A tablet's part of the header: it may be far from the machine that does the work. */
export function TabletTopBar() {
  const { label, tone, sample } = useHostStatus();
  // A fragment, so these stand directly in the parent's layout; the middle span takes the free
  // space.
  return (
    <>
      <ProjectChoice />
      <span className="flex min-w-0 flex-1 items-center justify-end gap-2 px-2 text-label text-soft">
        <span className="hidden shrink-0 items-center gap-1.5 @min-[620px]:flex">
          <StatusDot tone={tone} />
          {label}
        </span>
        <span className="hidden truncate tabular-nums @min-[760px]:block">{describeLoad(sample)}</span>
      </span>
      <SpendPill />
      <SwapPanesButton />
      <CockpitButton />
      <SettingsButton />
    </>
  );
}
