import type { ToolGroup } from "./tool-facts.ts";

const content = ["task", "instructions", "prompt", "text", "query", "message"];

/** Talk with outside coding programs. The model is told of them while the owner has one. */
export const bridgeToolFacts = {
  direct_zerudoravoz: {
    effect: "changes", reach: "code", isLong: true, otherNames: { title: ["milestone", "name", "summary"], content }, needs: [["content"]],
    example: { title: "Raise the discount", content: "Customers get 20 % off instead of 10 %, in the cart and at the checkout. To test: put one tea into the cart." },
    guide: "gives the coding program a task. It changes the code by itself and reports when it is done, and the studio then tests it. Say what is to change and how to see that it works; leave the how to the program",
  },
  coding_agent_direct_task: { sameAs: "direct_zerudoravoz" },
  // The program can do all that the owner can, and takes a question for an order where it is one.
  ask_zerudoravoz: {
    effect: "reads", reach: "computer", isNamedByToolOnly: true, otherNames: { query: ["question", "content", "text"] },
    example: { query: "Why does the cart keep its own prices?" },
    guide: "asks the coding program something. Its answer comes into the chat later, so don't wait for it",
  },
  ask_zerudoravoz_project: {
    effect: "reads", reach: null, example: {},
    guide: "tells how the project stands: its plans, pages, address and test logins",
  },
  read_project_plan: { sameAs: "ask_zerudoravoz_project", isNamedByToolOnly: true },
  start_app_tunnel: {
    effect: "changes", reach: "computer", isLong: true, example: { url: "http://localhost:3000" },
    guide: "gives the app that runs on this computer a public address, which anybody can open; only when the owner wants to show it to others",
  },
} as const satisfies ToolGroup;
