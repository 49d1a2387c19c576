import type { DomainSkillPack } from "./parse-skill-markdown.ts";

/** What a newcomer to these sites would be told first. */
export const builtInSkillPacks: readonly DomainSkillPack[] = [
  {
    id: "jobber_records",
    title: "Jobber — Clients, Quotes, Jobs & Invoices",
    oneLineDescription: "Lists that load as you scroll, and records that are linked with each other",
    allowedDomains: ["getjobber.com"],
    intentKeywords: ["client", "quote", "job", "invoice", "request", "schedule"],
    requireExplicitDomainIfUrlMismatch: true,
    instructionsMarkdown: [
      "- Clients, requests, quotes, jobs and invoices are lists of their own in the menu on the left. A client's page links to all of his.",
      "- The lists load more as you scroll. Before you count or export, compare what you have with the total above the list.",
      "- Filter by status and date above the list instead of opening records one by one.",
      "- Quotes and invoices go to the client only with a step of their own: saving one sends nothing.",
    ].join("\n"),
  },
  {
    id: "quickbooks_reports",
    title: "QuickBooks Online — Reports & Lists",
    oneLineDescription: "Every report has its own period and accounting method",
    allowedDomains: ["qbo.intuit.com", "quickbooks.com"],
    intentKeywords: ["report", "invoice", "expense", "profit", "balance", "bank"],
    requireExplicitDomainIfUrlMismatch: true,
    instructionsMarkdown: [
      "- See which company is open before you read or change anything: accountants have several.",
      "- A report keeps the period and the accounting method (cash or accrual) of its last use. Set both, run it, and name them beside the figures.",
      "- An amount in a report opens the transactions behind it.",
    ].join("\n"),
  },
  {
    id: "messenger_history",
    title: "Messenger — Conversations",
    oneLineDescription: "The newest message stands at the bottom, older ones load above",
    allowedDomains: ["messenger.com", "facebook.com"],
    allowedPathPrefixes: ["/messages", "/t/", "/e2ee/"],
    intentKeywords: ["message", "chat", "conversation", "video", "reel"],
    requireExplicitDomainIfUrlMismatch: true,
    instructionsMarkdown: [
      "- A conversation opens at its newest message. Older ones load when you scroll up inside it, not on the page.",
      "- Go on scrolling until the date that is asked for appears. Read before you scroll further: what leaves the view may be unloaded.",
      "- The Enter key sends what stands in the field.",
    ].join("\n"),
  },
  {
    id: "github_search",
    title: "GitHub — Issues & Pull Requests",
    oneLineDescription: "Filters in the search field find faster than paging",
    allowedDomains: ["github.com"],
    intentKeywords: ["issue", "pull request", "repo", "release", "commit"],
    requireExplicitDomainIfUrlMismatch: true,
    instructionsMarkdown: [
      "- The search field of a list takes filters: `is:open`, `is:pr`, `author:name`, `label:bug`, `sort:updated-desc`.",
      "- A long discussion hides its middle behind \"Load more\".",
    ].join("\n"),
  },
];
