import { expect, test } from "vitest";
import { resolveCompanyWorkspaceIdentity, type CompanySigns } from "./company-identity.ts";

test("the first sign that names a company decides", () => {
  const cases: [CompanySigns, string, string][] = [
    [{}, "vyra_bot_studio", "Vyra Bot Studio"],
    [{ companyEntityId: "Lindbrook", companyName: "Acme" }, "pardell_tree", "Acme"],
    [{ companyEntityId: "acme_tools", companyName: "Other" }, "acme_tools", "Other"],
    [{ companyName: " Acme & Tools " }, "acme_tools", "Acme & Tools"],
    [{ companyName: "Pardell Tree & Lawn" }, "pardell_tree", "Pardell Tree & Lawn"],
    [{ companyName: "Vyra Bot Studio", projectPath: "C:\\Projects\\tea-shop\\" }, "tea_shop", "Vyra Bot Studio"],
    [{ projectName: "vyra-bot (Vyra Bot Studio)", projectPath: "/srv/vyra-bot-next" }, "vyra_bot_studio", "Vyra Bot Studio"],
    [{ projectPath: "/srv/lindbrook-site" }, "pardell_tree", "Pardell Tree & Lawn"],
    [{ companyName: "Café Zürich" }, "cafe_zurich", "Café Zürich"],
  ];
  for (const [signs, id, name] of cases) {
    expect(resolveCompanyWorkspaceIdentity(signs), JSON.stringify(signs))
      .toEqual({ companyEntityId: id, companyDisplayName: name, partition: `persist:company_${id}` });
  }
});

test("companies written in other letters have ids of their own, and a name resolves to the same id as its id does", () => {
  const ids = ["東京商店", "大阪商店", "Чай"].map((companyName) => resolveCompanyWorkspaceIdentity({ companyName }).companyEntityId);
  expect(new Set(ids).size).toBe(3);
  for (const companyEntityId of ids) {
    expect(companyEntityId).toMatch(/^[a-z0-9_]+$/);
    expect(resolveCompanyWorkspaceIdentity({ companyEntityId }).companyEntityId).toBe(companyEntityId);
  }
});
