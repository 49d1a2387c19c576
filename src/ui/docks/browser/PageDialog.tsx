/*
 * Shows what a page says or asks as a card inside a form, and passes the answer on through
 * `onAnswer`. Submitting the form accepts, and the other button refuses. The kind of the dialog
 * decides the rest: an alert has no button to refuse, a prompt gets a text field that starts with
 * the page's default, and a question about leaving has its own wording.
 */
import { useEffect, useRef, useState } from "react";
import type { DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { Card } from "../../kit/layout/Card.tsx";

interface PageDialogProps {
  dialog: DockedWebviewEvents["dialog"];
  site: string;
  /** The agent works in the page, and reads what it asks. */
  isForAgent: boolean;
  /**
   * `text` comes with an accepted prompt alone. A refusal, or a yes to another kind, leaves it
   * undefined, while an accepted empty field gives "".
   */
  onAnswer: (accept: boolean, text?: string) => void;
}

/** What a page says or asks in a window of its own. It stands still until the answer. */
export function PageDialog({ dialog, site, isForAgent, onAnswer }: PageDialogProps) {
  const { kind, message, defaultText } = dialog;
  const [text, setText] = useState(defaultText);
  // The page's own message isn't shown for this kind. Accepting means leaving, refusing means
  // staying.
  const isLeaving = kind === "beforeunload";
  const form = useRef<HTMLFormElement>(null);
  // Runs once, when the card appears. While the owner is in a page, this document sees the
  // `docked-webview` element as the active one, and then the focus moves from there to the card.
  useEffect(() => {
    // An owner who writes elsewhere goes on writing there.
    if (document.activeElement?.localName !== "docked-webview") return;
    // Takes whichever comes first in the document, so that the keyboard can answer without a
    // click.
    form.current?.querySelector<HTMLElement>("input, [type=submit]")?.focus();
    // Selecting the default text lets typing replace it. Kinds without a field skip this.
    form.current?.querySelector("input")?.select();
  }, []);
  const title = isLeaving ? "Leave this page?" : `${site} says`;

  return (
    <Form
      ref={form}
      role="alertdialog"
      aria-label={title}
      className="absolute inset-x-3 top-3 mx-auto max-w-96"
      onSubmit={() => onAnswer(true, kind === "prompt" ? text : undefined)}
    >
      <Card
        tone="waiting"
        title={title}
        buttons={
          <>
            {kind !== "alert" && <Button onClick={() => onAnswer(false)}>{isLeaving ? "Stay" : "Cancel"}</Button>}
            <Button kind="primary" type="submit" answers={dialog}>
              {isLeaving ? "Leave" : "OK"}
            </Button>
          </>
        }
      >
        <p className="max-h-60 overflow-y-auto wrap-anywhere whitespace-pre-wrap text-strong">
          {isLeaving ? "What you entered on it may be lost." : message}
        </p>
        {isForAgent && <p className="mt-2">{BrandConfig.assistantName} is about to answer this. You may do it yourself, too.</p>}
        {kind === "prompt" && <TextInput aria-label={message} className="mt-2" value={text} onChange={setText} />}
      </Card>
    </Form>
  );
}
