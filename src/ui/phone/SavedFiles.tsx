/*
 * Turns each file name into a button. A tap fetches that file as a data URL, makes a blob of it
 * and hands it to a download helper.
 */
import { Download } from "lucide-react";
import { reasonOf } from "#common/text/reason-of.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { fetchSavedFile } from "#workbench/mission/phone/ask-home.ts";
import { letterPage } from "../chat/markdown/letter-page.ts";
import { Button } from "../kit/controls/Button.tsx";
import { downloadFile, downloadText } from "../kit/download-text.ts";
import { showToast } from "../kit/overlays/show-toast.ts";

/** On the phone, below a reply: the files that its computer has saved for it. A tap brings one here. */
export function SavedFiles({ names }: { names: readonly string[] }) {
  // The name doubles as the React key, so names need to differ within one list.
  return names.map((name) => (
    <Button key={name} size="small" icon={Download} title="Save it on this phone" onClick={() => bring(name)} className="w-fit max-w-full">
      <span className="truncate">{name}</span>
    </Button>
  ));
}

async function bring(name: string): Promise<void> {
  try {
    // The chat is looked up at the tap, not at the render.
    const dataUrl = await fetchSavedFile({ chatId: getCurrentChatSessionId(), name });
    const file = await (await fetch(dataUrl)).blob();
    // Markdown is saved as a web page: “notes.MD” becomes “notes.html”, as the test ignores case.
    if (/\.md$/i.test(name)) downloadText(name.replace(/md$/i, "html"), letterPage(name, await file.text()), "text/html");
    else downloadFile(name, file);
  } catch (error) {
    // The click handler drops the promise, so a failure has to be caught here to be seen.
    showToast(reasonOf(error), { tone: "failed" });
  }
}
