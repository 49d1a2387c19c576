// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { secretInDraft } from "./secret-in-draft.ts";

test("an answer to who asked for a sign-in holds the password, with no word that says so", () => {
  const answer = (text: string) => {
    const { secret, username } = secretInDraft(text) ?? {};
    return [username, secret];
  };
  expect(answer("office@greentree.test  Oak-and-Elm-22")).toEqual(["office@greentree.test", "Oak-and-Elm-22"]);
  for (const plain of ["Oak-and-Elm-22", "office@greentree.test, sunflower", "Tell office@greentree.test about R-2041"]) expect(answer(plain)).toEqual([undefined, undefined]);
  chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  chatStore.setActiveSession("chat");
  chatStore.appendMessages("chat", { id: "wants", role: "user", content: "Which flats are paid? Login: mara@kestrel.test.", timestamp: 0 });
  chatStore.appendMessages("chat", { id: "asks", role: "assistant", content: "With which ones shall I sign in?", timestamp: 1, asksToSignIn: "password" });
  expect(answer("office@greentree.test  Oak-and-Elm-22")).toEqual(["office@greentree.test", "Oak-and-Elm-22"]);
  expect(answer("office@greentree.test, sunflower")).toEqual(["office@greentree.test", "sunflower"]);
  expect(answer("greentree / Oak-and-Elm-22")).toEqual(["greentree", "Oak-and-Elm-22"]);
  expect(answer("Oak-and-Elm-22")).toEqual(["mara@kestrel.test", "Oak-and-Elm-22"]);
  for (const plain of ["At 3pm", "A4, please", "Yes, the usual one", "Use office@greentree.test for that", "Leave it, and look at www.greentree.test instead", "What is sold here? @browser", "@claude fix it", "And the price of the iPhone15?", "Use the 2nd page for that"]) expect(answer(plain)).toEqual([undefined, undefined]);
  expect(secretInDraft("482913")).toBeNull();
  expect(secretInDraft("482913", true)?.secret).toBe("482913");
  chatStore.patchMessage("chat", "asks", { asksToSignIn: "code" });
  for (const text of ["482913", "It's 482 913.", "G-482913", "Your Kestrel code is 482913. It expires in 10 minutes. Don't share it with anybody."]) expect(secretInDraft(text)?.secret).toBe("482913");
  for (const plain of ["2500 dollars", "At 1530 Uhr", "It hasn't come yet", "Send it to 555 and 556 again", "None has come, so leave it until January 2027, when I am back", "None has come. Call 0660 123 4567 and ask them, please"]) expect(secretInDraft(plain)).toBeNull();
});
