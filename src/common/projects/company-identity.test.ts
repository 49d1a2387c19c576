import { expect, test } from "vitest";
import { persistentPartitionPattern } from "../operations/docked-view-operations.ts";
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

test("each company has an id of its own that can name a partition and resolves to itself, whatever its letters and length", () => {
  const long = "Общество с ограниченной ответственностью";
  const names = ["東京商店", "大阪商店", "Чай", `${long} «Чай»`, `${long} «Мёд»`];
  const ids = names.map((companyName) => resolveCompanyWorkspaceIdentity({ companyName }).companyEntityId);
  expect(new Set(ids).size).toBe(names.length);
  for (const companyEntityId of ids) {
    const identity = resolveCompanyWorkspaceIdentity({ companyEntityId });
    expect(identity.companyEntityId).toBe(companyEntityId);
    expect(identity.partition).toMatch(persistentPartitionPattern);
  }
});
