/*
 * Asks the owner whether the old model stays on disk when a new one replaces it. The dialog is
 * open as long as the shared state holds a swap request, and closing it goes through closeSwap.
 * Both buttons hand only the chosen fate to swapModels, not the model names. The sizes shown come
 * from the host profile or the catalogue.
 */
import { Button } from "../../../kit/controls/Button.tsx";
import { Dialog } from "../../../kit/overlays/Dialog.tsx";
import { diskSizeOf } from "./disk-size.ts";
import { closeSwap, swapModels } from "./local-brain-actions.ts";
import type { ModelSwapRequest } from "./local-brain-state.ts";
import { useLocalBrain } from "./use-local-brain.ts";

/** Asks what becomes of the model in use when another takes its place. */
export function SwapModelDialog() {
  // The request itself is the open flag, so no separate boolean can disagree with it. The content
  // is rendered only while the request exists, which lets SwapChoice take it as non-null.
  const { swap } = useLocalBrain();
  return (
    <Dialog isOpen={swap !== null} onClose={closeSwap} title="Swap the local model">
      {swap && <SwapChoice swap={swap} />}
    </Dialog>
  );
}

function SwapChoice({ swap: { targetModelId, targetTierLabel, previousModelId } }: { swap: ModelSwapRequest }) {
  const { profile, isInstalled } = useLocalBrain();
  // Either size can be "" when neither the profile nor the catalogue knows it. The texts below
  // allow for that: with "3.4 GB" the second choice says "Frees 3.4 GB.", with "" it says "Frees
  // disk space.", and the first choice drops its sentence about space.
  const previousSize = diskSizeOf(previousModelId, profile);
  const targetSize = diskSizeOf(targetModelId, profile);
  // Decides two texts: the "(here)" mark after the size, and the warning about a time without a
  // local model, which is left out when the new one needs no download.
  const isHere = isInstalled(targetModelId);

  return (
    <div className="flex flex-col gap-4">
      <dl className="grid grid-cols-[auto_1fr_auto] gap-x-3 gap-y-1 rounded-control border border-line p-3">
        <dt className="text-soft">Now</dt>
        <dd className="truncate font-mono text-code">{previousModelId}</dd>
        <dd className="text-soft">{previousSize}</dd>
        <dt className="text-soft">Then</dt>
        <dd className="min-w-0">
          <span className="block truncate font-mono text-code">{targetModelId}</span>
          <span className="text-label text-soft">{targetTierLabel}</span>
        </dd>
        <dd className="text-soft">{isHere ? `${targetSize} (here)` : targetSize}</dd>
      </dl>
      <Choice
        title="Keep both"
        text={`You can switch back at once.${previousSize && ` ${previousModelId} goes on taking ${previousSize}.`}`}
        button={<Button kind="primary" onClick={() => void swapModels("keep_on_disk")}>Swap and keep</Button>}
      />
      <Choice
        title="Delete the old one"
        text={`${previousSize ? `Frees ${previousSize}.` : "Frees disk space."}${isHere ? "" : " It goes first, so there is no local model until the new one has come."}`}
        button={<Button kind="danger" onClick={() => void swapModels("delete_from_disk")}>Swap and delete</Button>}
      />
    </div>
  );
}

function Choice({ title, text, button }: { title: string; text: string; button: React.ReactNode }) {
  return (
    <div className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <p className="font-medium">{title}</p>
        <p className="text-soft wrap-anywhere">{text}</p>
      </div>
      {button}
    </div>
  );
}
