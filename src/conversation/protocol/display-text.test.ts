import { expect, it } from "vitest";
import { parseAssistantStream } from "../reply/assistant-stream.ts";
import { prepareMessageContent } from "../reply/message-content.ts";
import { extractAgentActions } from "./action-parser.ts";
import { cleanDisplayText } from "./display-text.ts";

const action = '<vyra_action>{"tool":"click"}</vyra_action>';
const say = (text: string, attributes = "") => `<vyra_speak${attributes}>${text}</vyra_speak>`;
const code = "```jsx\nif (tired)\n    return  <Yawn>\n```";

it.each([
  ["actions and plans", `One ${action}two<vyra_plan title="P"># P</vyra_plan>`, "One two"],
  ["an open action", 'One <vyra_action>{"tool":', "One"],
  ["a tag the stream cut off", "One <vyra_ac", "One"],
  ["a tag that has only begun", "One\n<v", "One"],
  ["reasoning that has only begun", "One\n<thin", "One"],
  ["a sign that begins a line and maybe a tag", "One\n\n<", "One"],
  ["a thought channel that has only begun", "One\n<|channel>th", "One"],
  ["a fenced action with its caption", 'One\n> 🌐 **Virtual Screen Action**: click\n\n```json\n{"tool":"click"}\n```\ntwo', "One\n\ntwo"],
  ["a tag in code", `It says:\n\`\`\`\n${action}\n\`\`\`\nand \`<think>\`.`, `It says:\n\`\`\`\n${action}\n\`\`\`\nand \`<think>\`.`],
  ["a made-up result", `I look. ${action}\nObservation: It is 4.\n\nIt is 4.`, "I look."],
  ["code that has a name", '```json\n{"name":"my-shop"}\n```', '```json\n{"name":"my-shop"}\n```'],
  ["code that has a tool's name", '```json\n{"name":"login","path":"/login"}\n```', '```json\n{"name":"login","path":"/login"}\n```'],
  ["reasoning, closed and open", "<think>a</thought>One <think>b", "One"],
  ["the answer to reasoning about tags", `<think>A <vyra_action>?</think>${say("Hi.")}`, "Hi."],
  ["an answer without its thought channel", "<|channel>thought a<channel|>One<|channel>thought b", "One"],
  ["an answer without the signs of its model", "<|start_header_id|>assistant<|end_header_id|>\n\nOne<|eot_id|><|start_header_id|>user<|end_header_id|>\n\nTwo", "One"],
  ["an answer behind its analysis", "<|channel|>analysis<|message|>a<|end|><|start|>assistant<|channel|>final<|message|>One<|return|>", "One"],
  ["an answer whose tag has only begun", "<answer>One</ans", "One"],
  ["an answer in a tag", "<think>a</think>\n<answer>\nOne\n</answer>", "One"],
  ["words about such a sign", "With <|im_end|> it ends.", "With <|im_end|> it ends."],
  ["a price struck out", "One <s>two</s> three</s>", "One <s>two</s> three"],
  ["an answer without its progress", "<vyra_focus>a</vyra_focus>One<vyra_steps>- [x] b</vyra_steps> two<vyra_focus>c", "One two"],
  ["talk about instructions", "Okay, the user is asking me for two.\n\nTwo.", "Two."],
  ["stage tags and gaps", "So  be < / short pause > it\n<sigh> now", "So be it\n now"],
  ["indentation", `- a\n  - b  c\n${code}`, `- a\n  - b c\n${code}`],
  ["a short spoken sentence", `${say("Hi.")}A longer written answer.`, "A longer written answer."],
  ["long speech before short text", `${say("A spoken answer that is longer.")}Text.`, "A spoken answer that is longer.\n\nText."],
  ["a told story", `${say("Once.", ' mode="storyteller"')}A longer written answer.`, "Once.\n\nA longer written answer."],
  ["a story that the text repeats", `${say("Once.", " mode='storyteller'")}Once. Upon a time.`, "Once. Upon a time."],
  ["a list of actions alone", '[{"tool":"click","target":"3"},{"tool":"scroll"}]', ""],
  ["speech whose end has only begun", "<vyra_speak>Two</", "Two"],
  ["speech alone, still streaming", `${say("One.")}${say("")}<vyra_speak>Two</vyra_sp`, "One.\n\nTwo"],
  ["speech while the agent acts", `${say("I click now.")}${action}`, ""],
  ["speech beside JSON with a name", `${say("A spoken answer that is longer.")}{"name": "x"}`, '{"name": "x"}'],
])("shows %s", (_, reply, shown) => {
  expect(cleanDisplayText(reply)).toBe(shown);
});

it.each([
  "<", " ", "\n", "`", "```{", "<think>", "<vyra_action", "<vyra_action>{", "<|channel>thought", '"\\', "okay,", "< ",
  "\n\n[@", '{"resource""message"', '{}"resource""message"', "a.ts:1:1 error ",
])("reads a long reply of nothing but %j at once", (piece) => {
  const reply = `<vyra_action>"${piece.repeat(200_000 / piece.length)}</vyra_action>x`;
  const start = process.cpuUsage();
  for (const read of [cleanDisplayText, extractAgentActions, parseAssistantStream, prepareMessageContent]) {
    read(reply);
    read(reply.slice(14, -15));
  }
  // Some 50 ms; one pattern that goes over the text again and again takes ten seconds and more.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000);
});
