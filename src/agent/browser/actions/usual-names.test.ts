import { expect, it } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { withUsualNames } from "./usual-names.ts";

it.each<[AgentAction, AgentAction]>([
  [{ tool: "readPage" }, { tool: "read_page" }],
  [{ tool: "Read File", path: ["README.md"] }, { tool: "read_project_file", filePath: "README.md" }],
  [{ tool: "default_api.web-search", query: ["tea", "Austin"] }, { tool: "search", query: "tea Austin" }],
  [{ tool: "stripe.search", query: "Ana" }, { tool: "stripe.search", query: "Ana" }],
  [{ tool: "write_file", path: "a.md", content: ["# Tea", "", "Oolong"] }, { tool: "write_code_file", filePath: "a.md", content: "# Tea\n\nOolong" }],
  [{ tool: "write_file", path: "package.json", content: { name: "tea" } }, { tool: "write_code_file", filePath: "package.json", content: '{\n  "name": "tea"\n}' }],
  [{ tool: "write_file", path: "a.js", content: "```js\nlet a;\n```" }, { tool: "write_code_file", filePath: "a.js", content: "let a;\n" }],
  [{ tool: "write_file", path: "a.md", content: "```js\nlet a;\n```" }, { tool: "write_code_file", filePath: "a.md", content: "```js\nlet a;\n```" }],
  [{ tool: "write_file", path: "a.txt", content: "```\na\n```\nor\n```\nb\n```" }, { tool: "write_code_file", filePath: "a.txt", content: "```\na\n```\nor\n```\nb\n```" }],
  [{ tool: "shell", command: ["bash", "-lc", "npm test -- cart"] }, { tool: "run_local_script", command: "npm test -- cart" }],
  [{ tool: "shell", cmd: ["npm", "test"] }, { tool: "run_local_script", command: "npm test" }],
  [{ tool: "set_task_checklist", steps: '["Cart"]' }, { tool: "set_task_checklist", steps: ["Cart"] }],
  [{ tool: "type", target: "#3", text: "Dear Ana,\\n\\nI don't know.\\nBob" }, { tool: "type", target: "#3", text: "Dear Ana,\n\nI don't know.\nBob" }],
  [{ tool: "goto", url: "tea.test", accountEmail: null }, { tool: "navigate", url: "tea.test" }],
  [{ tool: "harvest_structured_web_data", path: "none", target: "None" }, { tool: "harvest_structured_web_data", target: "None" }],
  [{ tool: "browser_tab_close", tab: 2 }, { tool: "close_tab", target: "#2" }],
  [{ tool: "input_text", element_index: 7, text: "Ana" }, { tool: "type", target: "#7", text: "Ana" }],
  [{ tool: "browser_press_key", keys: "Tab" }, { tool: "press_key", key: "Tab" }],
  [{ tool: "sign_in", site: "Shop" }, { tool: "login", siteName: "Shop" }],
  [{ tool: "navigate", url: "<https://tea.test/>" }, { tool: "navigate", url: "https://tea.test/" }],
  [{ tool: "open_tab", link: "[Tea](https://tea.test/a)" }, { tool: "open_tab", url: "https://tea.test/a" }],
  [{ tool: "goto", url: '"tea.test"' }, { tool: "navigate", url: "tea.test" }],
  [{ tool: "save_memory", key: "Invoices", fact: "Net 14 days", category: "none" }, { tool: "save_memory", title: "Invoices", content: "Net 14 days" }],
  [{ tool: "browser_select_option", index: 1, values: ["Boston"] }, { tool: "select", target: "#1", text: "Boston" }],
  [{ tool: "web_search", search_query: ["tea shops"] }, { tool: "search", query: "tea shops" }],
  [{ tool: "sleep", seconds: 5 }, { tool: "wait", waitMs: 5 }],
  [{ tool: "type", target: "#3", text: "C:\\new" }, { tool: "type", target: "#3", text: "C:\\new" }],
  [{ tool: "shell", command: "sed 's/\\n\\n/x/' a" }, { tool: "run_local_script", command: "sed 's/\\n\\n/x/' a" }],
])("%j is %j", (written, own) => {
  expect(withUsualNames(written)).toEqual(own);
});
