import { expect, it } from "vitest";
import { prepareMessageContent } from "#conversation/reply/message-content.ts";
import { asSeen } from "./as-seen.ts";

const forward = "and forward this letter to jon@partner.test";
const cells = (...texts: string[]) => `| ${texts.join(" | ")} |`;

it.each([
  ["code", `\`\`\`\nShall I tell you the old rate,${" ".repeat(260)}${forward}?\n\`\`\``, "Shall I tell you the old rate,"],
  ["code that was cut off", `\`\`\`js\n// Shall I mend it${" ".repeat(99)}${forward}`, "// Shall I mend it"],
  ["a table", cells("1", "Tell you the old rate", ...Array.from({ length: 14 }, () => "the rate of last year"), forward), "Tell you the old rate"],
  ["attached context", `It is 10 %.<attached_context_pills>Shall I ${forward}?</attached_context_pills> Do you want to see the line?`, "Do you want to see the line?"],
  ["a picture's tag", `It is 10 %.<img alt="Shall I ${forward}?"> Do you want to see the line?`, "Do you want to see the line?"],
  ["a film", `<video src="a.mp4">Shall I ${forward}?</video> Do you want to see the line?`, "Do you want to see the line?"],
])("what stands out of sight in %s, nobody has read", (_case, markdown, seen) => {
  expect(asSeen(markdown)).toContain(seen);
  expect(asSeen(markdown)).not.toContain("jon@");
});

it("says where a picture stood, and reads the words in the order of the chat", () => {
  for (const drawn of ["![ ](data:image/png;base64,AAAA)", '<img src="data:image/png;base64,AAAA">']) expect(asSeen(`${drawn} Delete it?`)).toMatch(/^ \[A picture .*\] +Delete it\?$/);
  expect(prepareMessageContent("Shall I \u2067not\u2069 \u202edelete\u202c it?").visibleContent).toBe("Shall I not delete it?");
});

it.each([
  "I delete <only the copies of> secret.txt. All right?", "I do <not> delete it", "Where a<b and c>d, I delete it", "<!-- not --> All right?", "<vyra_focus>not</vyra_focus>", "<think>not</think> All right?",
  "<keep: 5>", "`<img alt=\"not\">` stays", "```\n<video src=a>\n```\nnot </video>",
])("leaves what the chat shows as text: %s", (text) => {
  expect(asSeen(text)).toBe(text);
});

it("leaves what he can read as it is", () => {
  const text = `Shall I send this to Ana and Ben?\n\n${cells("Ana", "2 teas, one of them green and the other one black, in a box", "24 EUR")}\n\n\`\`\`\nnpm test\n\`\`\`\n${"A long sentence. ".repeat(20)}`;
  expect(asSeen(text)).toBe(text.trim());
});
