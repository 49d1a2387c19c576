/*
 * Searches a web page from a small form laid over it. Typing, Enter, Shift+Enter and the two arrow
 * buttons lead to `search`, which turns `findText` and its arguments into a script, runs it in the
 * page and reads back one boolean. That boolean drives the "Not found" note and nothing else. The
 * match itself is the page's own selection, so the page, not this component, holds the place from
 * which the next search goes on.
 */
import { ChevronDown, ChevronUp, X } from "lucide-react";
import { useEffect, useRef, useState, type KeyboardEvent } from "react";
import { z } from "zod";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";

/**
 * An isolated world shares the document and its selection with the page, but not its JavaScript
 * globals, so a page that has replaced `find` doesn't change the search.
 */
const agentWorld = 777;
const foundSchema = z.object({ ok: z.literal(true), value: z.boolean() });

/** Searches the page for a text. */
export function FindBar({ page, onClose }: { page: DockedWebviewElement; onClose: () => void }) {
  const [text, setText] = useState("");
  const [isMissing, setMissing] = useState(false);
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => form.current?.querySelector("input")?.focus(), []);

  async function search(wanted: string, way: "on" | "back" | "here") {
    const code = toPageScript(findText, [wanted, way]);
    // A rejected call becomes null and fails the schema, so a search that couldn't run isn't
    // reported as "Not found".
    const found = foundSchema.safeParse(await page.executeJavaScriptInIsolatedWorld(agentWorld, [{ code }]).catch(() => null));
    // `findText` returns false for an empty text too, so an emptied field has to be excluded here.
    setMissing(wanted !== "" && found.success && !found.data.value);
  }

  function close() {
    onClose();
    page.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    // Plain Enter is let through and reaches the form's submit, which searches forward.
    if (event.key !== "Escape" && !(event.key === "Enter" && event.shiftKey)) return;
    // Without this, Shift+Enter could submit the form as well and search forward at once.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") close();
    else void search(text, "back");
  }

  return (
    <search className="absolute top-2 right-4 max-w-[calc(100%-2rem)] rounded-control border border-line-strong bg-raised p-1 shadow-menu">
      <Form
        ref={form}
        className="flex items-center gap-0.5"
        onKeyDown={onKeyDown}
        onSubmit={() => void search(text, "on")}
      >
        <TextInput
          aria-label="Find in the page"
          placeholder="Find in the page"
          value={text}
          onChange={(typed) => {
            setText(typed);
            void search(typed, "here");
          }}
        />
        <output className="px-1 text-label whitespace-nowrap text-soft empty:hidden">{isMissing && "Not found"}</output>
        <IconButton size="small" icon={ChevronUp} label="Previous" keys="Shift Enter" onClick={() => void search(text, "back")} />
        <IconButton size="small" icon={ChevronDown} label="Next" keys="Enter" onClick={() => void search(text, "on")} />
        <IconButton size="small" icon={X} label="Close the search" keys="Esc" onClick={close} />
      </Form>
    </search>
  );
}

/** Runs in the page: selects the next place with this text, and brings it into view. */
function findText(text: string, way: "on" | "back" | "here"): boolean {
  // This runs in the page, so it can reach its arguments and the page's globals, but no import or
  // constant of this module.
  const { find } = globalThis as unknown as { find: (text: string, ...how: boolean[]) => boolean };
  // What is typed further goes on from where it began.
  const selection = getSelection();
  // With "ca" selected in "cat", a search for "cat" from the end of the selection would miss this
  // very word. From its start, the same place is found again.
  if (way === "here" && selection?.rangeCount) selection.collapseToStart();
  const [matchesCase, wraps, wholeWord, alsoFrames] = [false, true, false, true];
  return text !== "" && find(text, matchesCase, way === "back", wraps, wholeWord, alsoFrames);
}
