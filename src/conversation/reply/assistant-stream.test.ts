import { expect, it } from "vitest";
import { parseAssistantStream } from "./assistant-stream.ts";
import { parseStepList } from "./step-list.ts";

const none = {
  thinkingText: "", focusLabel: null, toolSummaries: [], isStillThinking: false, reasoningTimeline: [], liveProgress: null,
};

it("separates reasoning from the answer", () => {
  expect(parseAssistantStream("<think> why </think>Answer\n\n\n\nmore", 7)).toEqual({
    ...none,
    visibleMarkdown: "Answer\n\nmore",
    thinkingText: "why",
    reasoningTimeline: [{ stepIndex: 1, thinking: "why", isDone: true }],
  });
  expect(parseAssistantStream("a<|channel>thought b<channel|>c<|channel>thought d", 7)).toMatchObject({
    visibleMarkdown: "ac", thinkingText: "b\n\nd", isStillThinking: true,
  });
  expect(parseAssistantStream(undefined)).toEqual({ ...none, visibleMarkdown: "" });
  const answers = ["Answer", "Models write `<think>` first.", "Your prompt:\n```\n<thinking>Weigh it.</thinking>\n```"];
  for (const answer of answers) expect(parseAssistantStream(answer)).toEqual({ ...none, visibleMarkdown: answer });
});

it("shows that the model still thinks", () => {
  expect(parseAssistantStream("<think>hm", 7)).toEqual({
    ...none,
    visibleMarkdown: "",
    thinkingText: "hm",
    isStillThinking: true,
    reasoningTimeline: [{ stepIndex: 1, thinking: "hm", focus: "Thinking...", isDone: false }],
    liveProgress: { label: "Reasoning...", completed: 0, total: 0, steps: [], startedAt: 7 },
  });
});

it("takes the last finished focus and hides an unfinished one", () => {
  const reply = `<vyra_focus>a</vyra_focus>x<vyra_focus>${"b".repeat(200)}</vyra_focus>y<vyra_focus>c`;
  const { focusLabel, visibleMarkdown } = parseAssistantStream(reply);
  expect([focusLabel, visibleMarkdown]).toEqual(["b".repeat(140), "xy"]);
});

it.each([
  ["- [x] A\n- [ ] B\n* [x] C", { label: "B", completed: 2, total: 3 }],
  ["- [x] A\n- [ ] B\n- [~] C", { label: "C", completed: 1, total: 3 }],
  ["- [x] A", { label: "Completed", completed: 1, total: 1 }],
])("follows the steps %j", (steps, progress) => {
  expect(parseAssistantStream(`<vyra_steps>${steps}</vyra_steps>`).liveProgress).toMatchObject(progress);
});

it("names each finished action", () => {
  const inTag = (json: string) => `<vyra_action>${json}</vyra_action>`;
  const long = `https://shop.test/${"a".repeat(80)}`;
  const reply = [`{"tool":"navigate","url":"${long}"}`, "{oops", '{"action":"wait","tool":"x"}', "{}"].map(inTag).join("");
  expect(parseAssistantStream(`${reply}<vyra_action>{"tool":"click"}`).toolSummaries)
    .toEqual([`navigate (${long.slice(0, 60)})`, "vyra_action", "wait", "action"]);

  const { toolSummaries, reasoningTimeline } = parseAssistantStream(inTag('{"tool":"wait"}').repeat(11));
  expect([toolSummaries.length, reasoningTimeline[0]?.toolSummaries?.length]).toEqual([11, 10]);
});

it.each([
  ['[{"title":" A ","status":"Running"},{"label":"B","status":"completed"},{"x":1},null,{"title":"C"}]',
    ["A in_progress", "B done", "C pending"]],
  ["1. A\n\n- plain\n- [?] no\n-[>]B\n  * [X] C", ["A pending", "B in_progress", "C done"]],
  ["[not JSON\n- [*] A", ["A in_progress"]],
  [JSON.stringify(Array.from({ length: 15 }, () => ({ title: "A" }))), Array.from({ length: 12 }, () => "A pending")],
])("reads the step list %j", (text, steps) => {
  expect(parseStepList(text).map(({ title, status }) => `${title} ${status}`)).toEqual(steps);
});
