import { Button } from "../../kit/controls/Button.tsx";
import type { OlderMessagesState } from "./older-messages.ts";

interface EarlierMessagesProps {
  status: OlderMessagesState["status"];
  onShow: () => void;
}

/** Above the first message that is shown. Scrolling does the same, but not everybody scrolls. */
export function EarlierMessages({ status, onShow }: EarlierMessagesProps) {
  const hasFailed = status === "failed";
  return (
    // The browser must hold what is below in its place, not this.
    <div className="flex flex-wrap items-center justify-center gap-x-2 text-soft [overflow-anchor:none]">
      {hasFailed && <span role="alert">The earlier messages could not be loaded.</span>}
      <Button size="small" kind={hasFailed ? "secondary" : "quiet"} isBusy={status === "loading"} onClick={onShow}>
        {hasFailed ? "Try again" : "Show earlier messages"}
      </Button>
    </div>
  );
}
