import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { findTabForCode } from "#agent/browser/sign-in/code-asked-at.ts";
import { siteNamed } from "#common/net/address.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { isCodeAskedElsewhere } from "#turn/answers/code-for-chat.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { typeOneTimeCode } from "./secure-block-actions.ts";

function whereTo(): string {
  const sessionId = getCurrentChatSessionId();
  if (!isPairedPhone()) {
    if (isCodeAskedElsewhere(sessionId)) return "the page that wants it";
    return shownAddress(siteNamed(findTabForCode(sessionId, dockedBrowserAgent)?.url ?? dockedBrowserAgent.currentUrl)) || "the page in front";
  }
  const site = siteNamed(homeMission.getState().mission?.pageOfWork ?? "");
  return site ? `${shownAddress(site)} on your computer` : "the page on your computer";
}

interface CodeFormProps {
  /** He has written it into the chat, where it doesn't belong. */
  typed: string;
}

/** For the code that a site has sent to the owner. */
export function CodeForm({ typed }: CodeFormProps) {
  const [code, setCode] = useState(typed);
  const [status, setStatus] = useState("");

  async function submit() {
    if (!code.trim()) return;
    setStatus("");
    setCode("");
    if (typed) changeDraft(({ text }) => ({ text: text.replace(/\D/g, "").includes(typed) ? "" : text }));
    setStatus(await typeOneTimeCode(code));
  }

  return (
    <Form onSubmit={submit} className="flex flex-col gap-2">
      <p className="-mt-2 text-soft">{`It goes straight into ${whereTo()}, and is kept nowhere.`}</p>
      <div className="flex gap-2">
        <TextInput
          aria-label="One-time code"
          value={code}
          onChange={setCode}
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="123456"
          className="flex-1 font-mono"
        />
        <Button kind="primary" type="submit" disabled={!code.trim()}>
          Type it into the page
        </Button>
      </div>
      <output className="wrap-anywhere empty:hidden">{status}</output>
    </Form>
  );
}
