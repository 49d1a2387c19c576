// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import { learnWebsite } from "./learn-website.ts";

it("takes the same way for a second run, whatever the model calls it", async () => {
  const url = "https://books.test/invoices";
  const context = {
    signal: new AbortController().signal, getCurrentUrl: () => url, getCurrentTitle: () => "Invoices", getActiveWebviewId: () => undefined, logActivity() {},
  } as unknown as Parameters<typeof learnWebsite>[1];
  const learn = (query: string) => {
    for (const exactText of ["Invoices", "Export"]) recordRouteCandidateStep({ url, action: "click", exactText });
    return learnWebsite({ tool: "learn_website_autonomous", query }, context);
  };
  expect(await learn("Export the invoices of Ana Smith")).toContain("Run 1/2");
  expect(await learn("invoice_export")).toContain("Run 2/2 Verified");
});
