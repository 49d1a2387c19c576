/*
 * Shows the element picked on the card at hand as a chip above the text field, and lets the owner
 * drop it. The pick lives on the card, not in the draft: removing it patches the card, and the
 * chip vanishes as `pickedElement` is then null.
 */
import { Crosshair } from "lucide-react";
import { fileName } from "#common/text/file-name.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { cardAtHand } from "#workbench/card-context/card-at-hand.ts";
import { cardContext, patchActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ComposerChip } from "../ComposerChip.tsx";
import { focusComposer } from "../focus-composer.ts";

/** What the owner has pointed at in his app: his next message is about it, unless he takes it off. */
export function PickedElementChip() {
  // The result is dropped; the call is there for its subscription. A change in the project hub
  // renders the chip anew, so the card at hand can be asked for again though the card context is
  // the same.
  useServiceState(projectHub);
  const picked = useServiceState(cardContext, () => cardAtHand()?.pickedElement);
  if (!picked) return null;
  const { textSnippet, tagName, filePath, componentName, line } = picked;
  const source = (path: string) => `${path}${line ? `:${line}` : ""}`;

  function remove() {
    patchActiveVisualCard({ pickedElement: null });
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip
        tone="running"
        icon={Crosshair}
        description={`Your next message is about this part of your app: ${source(filePath ?? componentName)}`}
        removeLabel="Point at nothing"
        onRemove={remove}
      >
        {`${textSnippet ? `"${textSnippet}"` : `<${tagName}>`} in ${filePath ? source(fileName(filePath)) : componentName}`}
      </ComposerChip>
    </div>
  );
}
