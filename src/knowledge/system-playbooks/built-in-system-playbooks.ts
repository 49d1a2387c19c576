import type { SystemPlaybook } from "./system-playbook.ts";

/** The guides at hand before any others are delivered. */
export const builtInSystemPlaybooks: readonly SystemPlaybook[] = [
  {
    playbookId: "starter_director_loop",
    version: 1,
    ownerVerified: true,
    domainId: 1,
    codingExecutionModes: ["director"],
    botRoles: ["supervisor", "tester"],
    referencedTools: [
      "ask_zerudoravoz_project", "direct_zerudoravoz", "manage_qa_dev_server", "inspect_devtools", "send_bug_report",
      "mark_bug_verified", "audit_git_diff_for_stubs",
    ],
    intentRegexSources: [
      "\\b(?:project\\s+director|director\\s+(?:mode|qa))\\b",
      "\\b(?:next|current)\\s+(?:milestone|phase)\\b",
      "\\b(?:run|visual|auto|playwright)[\\s-]+qa\\b",
    ],
    intentKeywords: [
      "over the bridge", "coding agent", "master plan", "three plans", "test the fix", "fix_ready", "zerudoravoz", "milestone",
    ],
    compactRecipeMarkdown: [
      "**For work on the project's code, direct an outside coding agent** (it writes the code, you plan and test)",
      "1. Read the project's plans and state with `ask_zerudoravoz_project`. Take the first milestone that is not done.",
      "2. Hand over that one milestone with `direct_zerudoravoz`: what changes, where, and how you will test it.",
      "3. When the agent reports it ready, start the app with `manage_qa_dev_server`, open its address, and use what changed as "
        + "the owner would. `inspect_devtools` shows the page's errors.",
      "4. Something fails: `send_bug_report` with the address, your steps, what you expected and the error. Then test again.",
      "5. It works: check the change with `audit_git_diff_for_stubs`, then `mark_bug_verified`. Only now is the milestone done.",
    ].join("\n"),
  },
  {
    playbookId: "starter_standalone_coder",
    version: 1,
    ownerVerified: true,
    domainId: 1,
    codingExecutionModes: ["standalone_coder", "hybrid_autofix"],
    botRoles: ["coder"],
    referencedTools: [
      "git_checkpoint", "search_codebase", "read_code_range", "apply_surgical_edit", "write_code_file", "manage_qa_dev_server",
      "inspect_devtools", "git_rollback_checkpoint",
    ],
    intentRegexSources: [
      "\\b(?:write|edit|change|refactor)\\s+(?:the\\s+|some\\s+|this\\s+)?(?:code|file|component|service)\\b",
      "\\bfix\\s+(?:the|this|a)\\s+(?:bug|error|crash)\\b",
      "\\bcreate\\s+(?:an?(?:\\s+new)?|new)\\s+(?:app|website|script|component)\\b",
    ],
    intentKeywords: ["write code", "by yourself", "database migration", "prisma schema", "refactor"],
    compactRecipeMarkdown: [
      "**Write the code yourself**",
      "1. `git_checkpoint` first, so that every step can be taken back with `git_rollback_checkpoint`.",
      "2. Find the place with `search_codebase` and read it with `read_code_range`. Never edit lines you have not read.",
      "3. Make the smallest change that does the job: `apply_surgical_edit` for existing files, `write_code_file` for new ones. "
        + "No placeholders and no unfinished parts.",
      "4. Start the app with `manage_qa_dev_server`, open its address, use what you changed, and look for errors with "
        + "`inspect_devtools`. Mend what you find.",
      "5. Tell the owner which files changed and what you saw working.",
    ].join("\n"),
  },
  {
    playbookId: "starter_xray_recon",
    version: 1,
    ownerVerified: true,
    domainId: 2,
    codingExecutionModes: [],
    botRoles: ["general", "coder", "supervisor"],
    referencedTools: ["xray_inspect_web", "xray_inspect_binary", "xray_compare_project_gap"],
    intentRegexSources: [
      // Dentists and vets have others.
      "\\bx-?ray\\s+(?:its?|that|the|their|these|this|https?|\\S+\\.\\w)|^\\W*(?:please\\s+)?x-?ray\\s+\\S+$",
      "\\bx-?ray\\s+of\\s+(?:that|the|their|this)\\s+(?:app|page|program|site|software|website)\\b",
      "\\breverse[\\s-]*engineer(?:ing)?\\b",
      "\\b(?:clone|recreate|rebuild)\\s+(?:this|that|the)\\s+(?:website|site|app|page|layout|ui)\\b",
      "\\bhow\\s+(?:this|that|the)\\s+(?:website|site|app|page)\\s+(?:is|was)\\s+built\\b",
    ],
    intentKeywords: ["template and layout", "harvest features", "decompile", "teardown"],
    compactRecipeMarkdown: [
      "**Learn from an existing app**",
      "1. Inspect it: `xray_inspect_web` for a website or the active tab, `xray_inspect_binary` for an installed program.",
      "2. For a site with several pages, open each page that the owner named and inspect it too.",
      "3. `xray_compare_project_gap` sets what you found against the active project and shows the owner a card to choose from. "
        + "Sum up what could be added, then wait for that choice. Build nothing before.",
      "4. Once the scope is approved, read CLEAN_ROOM_SPEC.md, build the chosen features, and write only inside the approved folder.",
      "5. Describe what the app does in your own words. Take over no names, logos or source text of its makers.",
    ].join("\n"),
  },
  {
    playbookId: "starter_site_learning",
    version: 1,
    ownerVerified: true,
    domainId: 3,
    codingExecutionModes: [],
    botRoles: ["general"],
    referencedTools: ["read_page", "learn_website_autonomous"],
    intentRegexSources: [
      "\\blearn\\s+(?:this|that|the|how\\s+to\\s+use\\s+(?:this|that|the))\\s+(?:website|site|portal|page|workflow)\\b",
      "\\b(?:remember|memorize)\\s+(?:how\\s+to|these\\s+steps|this\\s+workflow)\\b",
    ],
    intentKeywords: ["learn this website", "learn this site", "site learning"],
    compactRecipeMarkdown: [
      "**Learn a website's workflow**",
      "1. Carry the workflow out once, step by step. Read the page after each step and make sure that it did what it should.",
      "2. Stop at sign-in pages, codes and payments: they are the owner's, and are never learned.",
      "3. When the page confirms the result, call `learn_website_autonomous` with a short category as `query` and one sentence "
        + "on the workflow as `content`.",
      "4. The first clean run is kept as a trial, the second makes it a skill. Tell the owner which of the two it was.",
    ].join("\n"),
  },
];
