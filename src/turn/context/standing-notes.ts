import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** What the studio says with every page, and with every text from outside. */
const standingNotes = [
  /^\[🛡️ ACTIVE (?:PROJECT|WORKSPACE) .*\n/gmu,
  /^\[🟢 NATIVE GREEN-DOT MOUSE .*\n/gmu,
  /^\[🛡️ UNTRUSTED EXTERNAL DATA \(nonce=.*\n(?=<untrusted_external_data_)/gmu,
];

/** Leaves each such note where it stands first in the newest step that has it: that holds for all others. */
export function withNotesOnce(steps: readonly ChatMessage[]): ChatMessage[] {
  const contents = steps.map(({ content }) => content);
  for (const note of standingNotes) {
    const newest = contents.findLastIndex((content) => content.search(note) !== -1);
    contents.forEach((content, index) => {
      let isTold = index !== newest;
      contents[index] = content.replace(note, (text) => {
        if (isTold) return "";
        isTold = true;
        return text;
      });
    });
  }
  return steps.map((step, index) => ({ ...step, content: contents[index] ?? "" }));
}
