/*
 * Carries out what the owner does to the active card: lock it to its files, choose a role, pick an
 * element or go back to a checkpoint. The card lives in a shared context; where one is active it
 * is patched, and otherwise a makeshift card is set to hold the new value. Most functions return
 * the sentence for the status line and leave showing it to the caller. Two differ: one builds a
 * script for the page, the other sends a prompt to the agent.
 */
import { toPageScript } from "#platform/page-script/to-page-script.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { followRewind } from "#projects/take-back.ts";
import { getCardContext, patchActiveVisualCard, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { getCardScopedFiles, isHeldToCard, type PickedElementRef } from "#workbench/card-context/visual-card.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import type { SendPanelPrompt } from "../../app/send-panel-prompt.ts";
import { previewRoles, type PreviewRole } from "../preview-roles.ts";

// Each gives what to tell the owner.

/** Holds the agent's edits to the card's files, or no longer. Where no card knows any, to those of the page that is open. */
export function toggleScopeLock(planTitle: string, filesOfPage: readonly string[]): string {
  const { activeCard } = getCardContext();
  if (isHeldToCard(activeCard)) {
    // Only the flag goes; the card keeps its files, so it can be locked again without finding them
    // anew.
    patchActiveVisualCard({ scopeLockEnabled: false });
    return "🔓 Card Blast-Radius Lock turned off.";
  }
  // The card's own files go before those of the page, which serve only where it has none.
  const ownFiles = getCardScopedFiles(activeCard);
  // A lock without files holds nothing. A fault of the page or a role makes such a card.
  if (ownFiles.length === 0 && filesOfPage.length === 0) return "Choose a section first: nobody knows yet which files this page has.";
  // The check above has made sure that `filesOfPage` isn't empty here, so this new card never gets
  // a lock without files.
  if (!activeCard) {
    setActiveVisualCard({
      cardId: "card_workspace_root", slug: "workspace", title: planTitle || "Current Page", route: "/", status: "partially_coded", progressPct: 50,
      files: [...filesOfPage], scopeLockEnabled: true,
    });
    return "🔒 Card Blast-Radius Lock enabled.";
  }
  // Spreading `false` adds nothing, so `files` is written only for a card that has none. With 2
  // files of its own and 5 of the page, the card keeps its 2.
  patchActiveVisualCard({ scopeLockEnabled: true, ...(ownFiles.length === 0 && { files: [...filesOfPage] }) });
  // The context is read again because `activeCard` was taken before the patch and may lack the
  // files just added, which would make the count wrong.
  return `🔒 Locked AI writes to "${activeCard.title}" (${getCardScopedFiles(getCardContext().activeCard).length} files).`;
}

export function choosePreviewRole(role: PreviewRole): string {
  if (getCardContext().activeCard) patchActiveVisualCard({ activePreviewRole: role });
  else {
    // The card knows no files, so a later lock has to take them from the open page.
    setActiveVisualCard({ cardId: "card_preview_role", slug: "preview", title: "Live Preview", route: "/", status: "needs_testing", progressPct: 100, files: [], activePreviewRole: role });
  }
  const label = previewRoles.find((known) => known.role === role)?.label;
  return `👤 Previewing Live Page as ${label} (isolated cookie partition persist:acct_role_${role})`;
}

/** Tells the owner's app as whom he looks at it, where it wants to know. */
export function previewRoleScript(role: PreviewRole): string {
  // The function runs inside the page, where this module's variables don't exist. The role
  // therefore goes in as an argument, and the body may use only that and what the page itself has.
  return toPageScript((name: string) => {
    // Makes the script harmless to repeat: the same role again sends no second event.
    if (localStorage.getItem("vyra_preview_role") === name) return;
    // Stored before the event, since listeners run at once and may read it. The browser's own
    // `storage` event doesn't reach the window that wrote the value, hence the custom one.
    localStorage.setItem("vyra_preview_role", name);
    window.dispatchEvent(new CustomEvent("vyra:preview-role-changed", { detail: name }));
  }, [role]);
}

/** Makes what the owner has clicked the thing that his next words are about. */
export function keepPickedElement(pickedElement: PickedElementRef): string {
  const { tagName, componentName, filePath, route, resolutionTier } = pickedElement;
  if (getCardContext().activeCard) patchActiveVisualCard({ pickedElement });
  else {
    // Each character other than a letter or digit becomes an underscore: "/shop/cart-2" gives
    // "_shop_cart_2" and "/" gives "_". Only an empty route ends as "root".
    const slug = route.replace(/[^a-z\d]/gi, "_") || "root";
    setActiveVisualCard({
      cardId: `card_${slug}`, slug, title: componentName, route, status: "partially_coded", progressPct: 70, files: filePath ? [filePath] : [], pickedElement,
    });
  }
  // Names the component where no file was found for the element.
  return `🎯 Resolved <${tagName}> → ${filePath ?? componentName} (Tier ${resolutionTier})`;
}

/**
 * An empty snippet falls back to the selector, as `||` is used. The short words go along apart
 * from the full prompt, which also has the place.
 */
export function askAboutPicked({ textSnippet, selector, filePath, componentName }: PickedElementRef, send: SendPanelPrompt): void {
  const ownersWords = "Inspect and update the picked UI element";
  send(`${ownersWords} "${textSnippet || selector}" in ${filePath ?? componentName}.`, { ownersWords, label: `${ownersWords}.` });
}

/** `tag` is the checkpoint that the owner sees: other windows may work on other projects. */
export async function restoreLastGreen(cwd: string, tag: string | null, send: SendPanelPrompt): Promise<string> {
  const { activeCard } = getCardContext();
  const restore = getShellBridge()?.checkpointRestore;
  // Without a folder or a shell that can restore, the agent is asked to do it. The empty result
  // says that nothing has been restored yet.
  if (!cwd || !restore) {
    const ownersWords = "Restore the last green checkpoint";
    const title = activeCard?.title || "current page";
    send(`${ownersWords}${tag ? ` (${tag})` : ""} for "${title}" safely without losing unrelated files.`, { ownersWords, label: `${ownersWords}.` });
    return "";
  }
  try {
    // Without a tag, `checkpointId` is left out altogether, and the message then speaks of the
    // "latest".
    const restored = await restore({ cwd, ...(tag && { checkpointId: tag }) });
    if (restored.ok) {
      await followRewind(cwd);
      // Runs only if the owner takes the restore back from the toast. It needs the `undoRef` of
      // this very restore, so it is made here, where `restored` is known.
      const takeBack = async () => {
        const rewound = await getShellBridge()?.checkpointRewind?.({ cwd, targetTag: restored.undoRef, isUndo: true }).catch(asFailure);
        await followRewind(cwd);
        if (rewound && !rewound.ok) showToast(`The files stay as they were at the checkpoint: ${rewound.error}`, { tone: "failed" });
      };
      showToast("The project's files are as they were at the checkpoint.", { tone: "done", undo: takeBack });
      return `🛡️ Restored Last Green checkpoint (${tag || "latest"}).`;
    }
    // A refusal comes as an answer with `ok` false, not as an exception, so it has its own text
    // beside the `catch`.
    return `⚠️ Checkpoint restore note: ${restored.error || "no green checkpoint found yet"}`;
  } catch (error) {
    return `⚠️ Restore failed: ${reasonOf(error, "unknown error")}`;
  }
}
