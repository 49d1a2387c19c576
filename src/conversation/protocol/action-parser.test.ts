import { describe, expect, it } from "vitest";
import { extractAgentActions, isActionCutOff } from "./action-parser.ts";
import { normalizeAgentAction } from "./agent-action.ts";

const inTag = (json: string) => `<vyra_action>${json}</vyra_action>`;
const inFence = (json: string) => `\`\`\`json\n${json}\n\`\`\``;

it.each([
  [{ type: "click", target: "7" }, { tool: "click", target: "#7" }],
  [{ tool: " Click ", target: 12 }, { tool: "Click", target: "#12" }],
  [{ tool: "scroll", target: "7" }, { target: "7" }],
  [{ tool: "type", target: "", selector: "#q", value: 5 }, { target: "", text: "5" }],
  [{ tool: "type", target: null, selector: " #q ", text: " as written " }, { target: "#q", text: " as written " }],
  [{ tool: "navigate", href: " /app/\r\n\tjobs " }, { url: "/app/jobs" }],
  [{ command: "navigate", url: "https://shop.test" }, { tool: "navigate", command: "navigate" }],
  [{ tool: "run_local_script", command: "dir" }, { tool: "run_local_script", command: "dir" }],
  [{ name: "X", type: "click" }, { tool: "X" }],
])("reads %j", (value, action) => {
  expect(normalizeAgentAction(value)).toMatchObject(action);
});

it.each([null, 5, "click", [{ tool: "click" }], {}, { command: "ls -la" }, { tool: " ", type: "module" }])(
  "finds no tool in %j",
  (value) => expect(normalizeAgentAction(value)).toBeNull(),
);

describe("actions of a reply", () => {
  const tools = (reply: string, isBareJson?: boolean) => extractAgentActions(reply, isBareJson).map(({ tool }) => tool);

  it.each([
    ["a list in `actions`", inTag('{"actions":[{"tool":"click"},{"tool":"wait"}]}'), ["click", "wait"]],
    ["a list with other things", inTag('[{"tool":"click"}, 5, {"foo":1}]'), ["click"]],
    ["several tags, one in capitals", `Now ${inTag('{"tool":"click"}')} and <VYRA_ACTION>{"tool":"wait"}</VYRA_ACTION>`, ["click", "wait"]],
    ["a fence behind a line break", inTag(`\n${inFence('{"tool":"click"}')}\n`), ["click"]],
    ["a cut-off action", '<vyra_action>{"tool":"click","target":"#4"', ["click"]],
    ["an action cut off in a text", '<vyra_action>{"tool":"type","text":"Hel', ["type"]],
    ["half an opening tag", 'Done. <vyra_act', []],
    ["a broken tag before a good fence", `${inTag('{"tool":"click",}')} ${inFence('{"tool":"wait"}')}`, ["wait"]],
    ["a bare reply", '{"tool":"click"}', ["click"]],
    ["no action", 'The key "tool": "x" is text.', []],
    ["a fence that names an unknown tool", inFence('{"tool":"my_tool"}'), ["my_tool"]],
    ["a fence with a known name", inFence('{"name":"vault_auto_login"}'), ["vault_auto_login"]],
    ["a package.json", inFence('{"name":"my-shop","type":"module","author":{"name":"Jo"}}'), []],
    ["a bare package.json", '{"name":"my-shop","version":"1.0.0"}', []],
    ["an action rehearsed while thinking", `<think>I could ${inTag('{"tool":"click"}')}</think> ${inTag('{"tool":"wait"}')}`, ["wait"]],
  ])("%s", (_, reply, expected) => {
    expect(tools(reply)).toEqual(expected);
  });

  it("takes any reply as an action block when told so", () => {
    const reply = 'Next: {"name":"search","query":"vans"}';
    expect([tools(reply), tools(reply, true)]).toEqual([[], ["search"]]);
  });

  it("mends faulty JSON without losing a step or a path", () => {
    const faulty = '{"tool":"run_local_script","cwd":"C:\\Users\\Jo","content":"a,\n]\tb",}';
    expect(extractAgentActions(inTag(faulty) + inTag('{"tool":"wait"}'))).toEqual([
      { tool: "run_local_script", cwd: "C:\\Users\\Jo", content: "a,\n]\tb" },
      { tool: "wait" },
    ]);
  });

  it("keeps all of many actions in order", () => {
    const reply = Array.from({ length: 200 }, (_, n) => inTag(`{"tool":"click","target":${n}}`)).join("\n");
    expect(extractAgentActions(reply).map(({ target }) => target)).toEqual(Array.from({ length: 200 }, (_, n) => `#${n}`));
  });
});

it.each([
  ['<vyra_action>{"tool":"write_code_file","content":"half', true],
  ['{"tool":"write_code_file","content":"half', true],
  ['<vyra_action>{"tool":"set_task_checklist","steps":[{"title":"One"},{"title":"Tw', true],
  ['<vyra_action>{"tool":"write_code_file","content":"whole"}', false],
  [`${inTag('{"tool":"click"}')}<vyra_action>{"tool":"write_code_file","content":"left out`, false],
  ["Done.", false],
])("tells whether the action of %s is cut off: %s", (reply, isCutOff) => {
  expect(isActionCutOff(reply)).toBe(isCutOff);
});
