/*
 * Writes small projects into a temporary folder, has `AppMaps` read them and compares the places
 * found with expected lines. The table `cases` goes through `write`, `read` and `outline`, so that
 * a whole map becomes a few strings to compare. The later tests look at what an outline leaves
 * out: the states that a plan gives to places, the addresses that links add, and what a second
 * look at the same folder sees. The tests share one temporary folder and one counter, which gives
 * each newly written project a folder of its own.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { copyProject } from "../../tests/world/projects/copy-project.ts";
import { AppMaps } from "./app-maps.ts";

/**
 * `AppMaps.read` wants a real path, and on some systems the temporary folder is itself a symbolic
 * link, as on macOS, so it is resolved once here and every path below is built on the result.
 */
const place = realpathSync(mkdtempSync(join(tmpdir(), "daravor-atlas-")));
// The projects of all tests stay on disk until the last test has ended; `force` keeps this from
// failing if the folder is already gone.
afterAll(() => rmSync(place, { recursive: true, force: true }));
/**
 * Goes up only when `write` is called without a folder, as it is counted in the default value of
 * that parameter.
 */
let number = 0;

/**
 * A default value is worked out anew at each call: the first project lands in `1/app`, the second
 * in `2/app`. Whoever passes a folder writes into a project that is already there. The last part
 * is the same each time because the case without routes expects the title `app`, a name that its
 * files don't hold.
 */
function write(files: Record<string, string>, folder = join(place, String((number += 1)), "app")): string {
  // With no files this loop does nothing, and then not even the project's folder exists
  // afterwards.
  for (const [file, text] of Object.entries(files)) {
    // `recursive` makes the project's folder along with those inside it, and doesn't mind folders
    // that exist, which a second write into the same project relies on.
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    // A file that exists is replaced as a whole, not added to.
    writeFileSync(join(folder, file), text);
  }
  return folder;
}

/**
 * A new `AppMaps` for each call keeps nothing of earlier looks. A test about looking twice has to
 * hold on to an instance of its own.
 */
const read = async (folder: string) => (await new AppMaps().read(folder)).index;

/** Each section as "/cart Cart: its own files | shared files", and its parts below it. */
function outline({ sections }: AtlasIndex): string[] {
  // Only a `src/` at the very start is cut: `src/pages/Cart.tsx` becomes `pages/Cart.tsx`, while
  // `site/src/pages/index.astro` stays whole.
  const names = (files: readonly string[]) => files.map((file) => file.replace(/^src\//, "")).join(" ");
  // A place without shared files still gets the bar and the space after it, so the expected line
  // is `/cart Cart: Cart.jsx | ` with that space at its end. Parts show only their own files, and
  // come directly after their section.
  return sections.flatMap(({ route, title, files, sharedSpineFiles, subsections }) => [
    `${route} ${title}: ${names(files)} | ${names(sharedSpineFiles)}`,
    ...subsections.map((part) => `  ${part.route} ${part.title}: ${names(part.files)}`),
  ]);
}

/**
 * `page("./Logo")` gives `import { a0 } from "./Logo";` and a default export; the index keeps the
 * names of several imports apart. The files imported this way export no `a0`, so what the cases
 * expect rests on which file an import leads to and not on the name it asks for.
 */
const page = (...imports: string[]) => `${imports.map((name, index) => `import { a${index} } from "${name}";`).join("\n")}\nexport default () => null;`;

/**
 * Each case has a name, the files by path and the outline in its expected order. A file stands
 * behind the bar when more than one place leads to it: in the second case `About.tsx` and
 * `Pay.tsx` both import `Button`, but only `Cart.tsx` imports `Total`, which therefore counts as
 * the cart's own. The index files in between are listed nowhere. Some entries are there to yield
 * no line, such as the redirect at `/` and the `*` route in the first case, or the menu with
 * `/nowhere` in the second.
 */
const cases: [string, Record<string, string>, string[]][] = [
  ["elements in a component, with a guard around some and a component that only this file has", {
    "src/App.jsx": `import { BrowserRouter, Routes, Route, Navigate } from "react-router-dom";
      import Header from "./Header"; import Cart from "./Cart"; import Admin from "./admin/Admin"; import { Guard } from "./Guard";
      const Orders = React.lazy(() => import("./admin/Orders"));
      const Guarded = () => <Guard><Admin /></Guard>;
      export default () => <BrowserRouter><Header /><Routes>
        <Route path="/" element={<Navigate to="/cart" />} />
        <Route path="/cart" element={<Cart />} />
        <Route path="/admin" element={<Guarded />}><Route path="orders" element={<Orders />} /></Route>
        <Route path="*" element={<p>Not found</p>} />
      </Routes></BrowserRouter>;`,
    "src/Header.jsx": page("./Logo"), "src/Logo.jsx": page(), "src/Guard.jsx": page(),
    "src/Cart.jsx": page("./Logo"), "src/Cart.test.jsx": page("./Cart"), "src/admin/Admin.jsx": page(), "src/admin/Orders.jsx": page(),
  }, [
    "/cart Cart: Cart.jsx Cart.test.jsx | Logo.jsx",
    "/admin Admin: Guard.jsx admin/Admin.jsx admin/Orders.jsx | ",
    "  /admin/orders Orders: admin/Orders.jsx",
  ]],
  ["lists in files of their own, paths behind names, and an index file that hands everything on", {
    "src/router.ts": `import { createBrowserRouter } from "react-router"; import { shopRoutes } from "./shop/routes"; import { PATHS } from "./paths"; import { About, Team } from "./pages";
      createBrowserRouter([...shopRoutes, { path: PATHS.about, Component: About }, { path: PATHS.more.team, Component: Team }]);`,
    "src/paths.ts": `export const PATHS = { about: "/about", more: { team: "/team" } } as const;`,
    "src/shop/routes.ts": `import { Cart } from "../pages"; export const shopRoutes = [{ path: "/cart", Component: Cart, children: [{ path: "pay", lazy: () => import("./Pay") }] }];`,
    "src/shop/Pay.tsx": `import { Button } from "@/ui"; export const Component = () => null;`,
    "src/pages/index.ts": `export { About } from "./About"; export * from "./Cart"; export { default as Team } from "./Team";`,
    "src/pages/About.tsx": `import { Button } from "../ui"; export function About() {}`, "src/pages/Cart.tsx": `import { Total } from "@/ui"; export const Cart = () => null;`,
    "src/pages/Team.tsx": page(),
    "src/ui/index.ts": `export * from "./Button"; export * from "./Total";`, "src/ui/Button.tsx": "export const Button = 1;", "src/ui/Total.tsx": "export const Total = 1;",
    "src/menu.ts": `export const menu = [{ path: "/nowhere", component: "icon" }];`,
  }, [
    "/cart Cart: pages/Cart.tsx shop/Pay.tsx ui/Total.tsx | ui/Button.tsx",
    "  /cart/pay Pay: shop/Pay.tsx",
    "/about About: pages/About.tsx | ui/Button.tsx",
    "/team Team: pages/Team.tsx | ",
  ]],
  ["routes inside of what a route shows, and all below one address", {
    "src/App.tsx": `import Shop from "./Shop"; <Routes><Route path="/:lang/*" element={<Shop />} /></Routes>;`,
    "src/Shop.tsx": `import Tea from "./Tea"; import Cups from "./Cups"; <Routes><Route path="tea" element={<Tea />} /><Route path="cups" element={<Cups />} /></Routes>;`,
    "src/Tea.tsx": page(), "src/Cups.tsx": page(),
  }, ["/:lang/tea Tea: Tea.tsx | Shop.tsx", "/:lang/cups Cups: Cups.tsx | Shop.tsx"]],
  ["calls that name files", {
    "app/routes.ts": `import { index, layout, prefix, route } from "@react-router/dev/routes";
      export default [index("./home.tsx"), layout("./frame.tsx", [route("cart", "./cart.tsx")]), ...prefix("tea", [index("./tea/all.tsx"), route(":id", "./tea/one.tsx")])];`,
    "app/home.tsx": page(), "app/frame.tsx": page(), "app/cart.tsx": page(), "app/tea/all.tsx": page(), "app/tea/one.tsx": page(),
  }, ["/ Home: app/home.tsx | ", "/cart Cart: app/cart.tsx app/frame.tsx | ", "/tea Tea: app/tea/all.tsx app/tea/one.tsx | ", "  /tea/:id One: app/tea/one.tsx"]],
  ["file names, in a language of its own, with a page shown over another", {
    "web/app/[lang]/layout.tsx": page(), "web/app/[lang]/page.tsx": page(), "web/app/[lang]/(shop)/cart/page.tsx": page(), "web/app/[lang]/tea/[...all]/page.tsx": page(),
    "web/app/[lang]/@over/(.)cart/page.tsx": page(), "web/app/[lang]/_parts/page.tsx": page(), "web/app/api/tea/route.ts": page(),
  }, [
    "/:lang Home: web/app/[lang]/page.tsx | web/app/[lang]/layout.tsx",
    "/:lang/cart Cart: web/app/[lang]/(shop)/cart/page.tsx web/app/[lang]/@over/(.)cart/page.tsx | web/app/[lang]/layout.tsx",
    "/:lang/tea/* Tea: web/app/[lang]/tea/[...all]/page.tsx | web/app/[lang]/layout.tsx",
  ]],
  ["a folder \"pages\" only where something makes pages of it", {
    "package.json": "{}", "src/pages/Cart.tsx": page(), "site/package.json": `{ "dependencies": { "astro": "5" } }`, "site/src/pages/index.astro": "", "site/src/pages/tea/[id].astro": "",
  }, ["/ Home: site/src/pages/index.astro | ", "/tea/:id Tea: site/src/pages/tea/[id].astro | "]],
  ["single-file components, the first of them at an empty address", {
    "src/router/index.js": `import { createRouter } from "vue-router"; import Tea from "../views/TeaView.vue";
      createRouter({ routes: [{ path: "/tea", component: () => import("../views/Frame.vue"), children: [{ path: "", component: Tea }, { path: ":id", name: "one", component: () => import("../views/OneTea.vue") }] }, { path: "/:all(.*)*", redirect: "/tea" }] });`,
    "src/views/TeaView.vue": `<script setup>import Leaf from "@/Leaf.vue";</script>`, "src/views/Frame.vue": "", "src/views/OneTea.vue": "", "src/Leaf.vue": "",
  }, ["/tea Tea: Leaf.vue views/Frame.vue views/OneTea.vue views/TeaView.vue | ", "  /tea/:id One tea: views/OneTea.vue"]],
  ["pages that name their address themselves", {
    "src/routes/_shop.tea.$id.tsx": `export const Route = createFileRoute("/_shop/tea/$id")({ component: Tea });`, "src/routes/cart.tsx": `createFileRoute('/cart')({})`,
  }, ["/tea/:id Tea: routes/_shop.tea.$id.tsx | ", "/cart Cart: routes/cart.tsx | "]],
  ["a server's own pages, where there are no others", {
    "server.js": `import express from "express"; import "./tea.js"; app.get("/", home); app.get("/api/tea", list);`, "tea.js": `/* express */ app.get("/tea/:id", show);`,
  }, ["/ Home: server.js | tea.js", "/tea/:id Tea:  | tea.js"]],
  ["a server that names them all in one file", { "server.js": `require("express"); app.get("/orders", all); app.get("/orders/:id", one);` }, [
    "/orders Orders: server.js | ", "  /orders/:id Orders by id: server.js",
  ]],
  ["plain pages in folders, and those of PHP with what they are put together from", {
    "index.html": "<title>Tea</title>", "teas/sencha.html": "<!doctype html>", "parts/menu.html": "<nav></nav>",
    "shop/index.php": `<?php include "../head.php"; ?><h1>Shop</h1>`, "head.php": "<html><body>", "sum.php": "<?php function sum() {}", "order.php": "<?php require('head.php') ?><form></form>",
  }, ["/ Home: index.html | ", "/order.php Order: order.php | head.php", "/shop Shop: shop/index.php | head.php", "/teas/sencha Teas: teas/sencha.html | "]],
  ["plain pages that lead to each other and share their styles", {
    "index.html": `<title>Tea</title><link href=style.css><a href="prices.html">Prices</a><a href='/teas/'>Teas</a>`,
    "prices.html": `<title>Prices</title><link href="/style.css"><a href="index.html">Home</a>`,
    "teas/index.html": `<title>Teas</title><link href="../style.css"><a href="../prices.html">Prices</a>`, "style.css": "",
  }, ["/ Home: index.html | style.css", "/prices Prices: prices.html | style.css", "/teas Teas: teas/index.html | style.css"]],
  ["a server's templates, with the frame that they share", {
    "app.py": `from flask import Flask\n@app.route("/")`, "templates/base.html": "<!doctype html><title>Tea</title>{% block page %}{% endblock %}",
    "templates/index.html": `{% extends "base.html" %}`, "templates/teas/all.html": `{%- extends 'base.html' -%}<title>Teas</title>`,
  }, ["/ Home: templates/index.html | templates/base.html", "/teas/all Teas: templates/teas/all.html | templates/base.html"]],
  ["a site generator's templates, some with an address of their own", {
    "package.json": `{ "devDependencies": { "@11ty/eleventy": "3" } }`, "site/_includes/base.njk": "", "site/index.njk": "", "site/about.md": "# About", "README.md": "# Tea",
    "site/tea.njk": "---\npagination: { data: teas }\npermalink: /teas/{{ tea.slug }}/\n---\n", "site/feed.njk": "---\npermalink: false\n---\n",
  }, ["/ Home: site/index.njk | ", "/about About: site/about.md | ", "/teas/:slug Teas: site/tea.njk | "]],
  ["a table of the app's own", {
    "src/main.jsx": `import Teas from "./Teas"; import { Cart } from "./Cart"; const pages = { "/": () => <Home />, "/teas": Teas, "/cart": Cart }; const Home = () => null;`,
    "src/Teas.jsx": page(), "src/Cart.jsx": "export const Cart = 1;",
  }, ["/ Home: main.jsx | ", "/teas Teas: Teas.jsx | ", "/cart Cart: Cart.jsx | "]],
  ["neither routes nor folders", { "count.py": "print(1)" }, [" app: count.py | "]],
  ["nothing at all", {}, []],
  ["a new project's plans", { "MASTER_PLAN.md": "# Tea", "PROJECT_TRUTH.md": "# Tea" }, []],
];

// Vitest spreads each case over the parameters and puts its first element in place of `%s`, so a
// failure names the case.
test.each(cases)("finds the places of an app: %s", async (_, files, expected) => {
  const folder = write(files);
  // Needed for the case with no files, which would otherwise read a folder that doesn't exist
  // instead of an empty one. For the others it changes nothing.
  mkdirSync(folder, { recursive: true });
  // `toEqual` on the arrays also checks the order of the places and the spaces in each line.
  expect(outline(await read(folder))).toEqual(expected);
});

test("a plan's steps add what is missing, and its prose adds nothing", async () => {
  // The copy goes to `shop`, which can't meet the folders of `write`, as those have numbers for
  // names.
  const { sections, engines } = await read(copyProject("router-shop", join(place, "shop")));
  // The planned files are spread into the row, so a place without them has three elements and one
  // with a planned file has four.
  const states = sections.map(({ id, status, progressPct, ghostPlannedFiles }) => [id, status, progressPct, ...ghostPlannedFiles]);
  // The planned place that has no page yet comes after the built ones, as a `ghost` at 0 percent
  // with the file that it is to get. The cart has a page but also a planned file, and so is
  // neither `ghost` nor `built`.
  expect(states).toEqual([
    ["route:/", "built", 100],
    ["route:/cart", "coding", 67, "src/pages/CartCoupon.tsx"],
    ["route:/products", "built", 100],
    ["route:/about", "built", 100],
    ["route:/wishlist", "ghost", 0, "src/pages/Wishlist.tsx"],
  ]);
  // The second section is the cart, by the order checked just above.
  expect(sections[1]?.planSources).toEqual([{ fileName: "MASTER_PLAN.md", headings: ["Buying"] }]);
  // Asks only that this title is among the engines, so others may come and go in the copied
  // project.
  expect(engines.map(({ title }) => title)).toContain("Components");
});

// Each row is the text of a plan and the places that it changes in an app with `/cart` and
// `/cart/:id`. Open steps add unknown addresses as ghosts, but not `/etc/hosts`, the `/or` in
// `and/or`, the path of a link or the address of a request. `/cart/cups` fits `/cart/:id`, so it
// adds no place and only sets the cart to `coding`. A ticked step that names a file which isn't
// there gives drift, while one naming existing files gives nothing, and neither does a sentence
// that is no step.
test.each([
  ["- [ ] Tea at /tea, not /etc/hosts, and/or https://shop.test/cups", [["/tea", "ghost"]]],
  ["- [ ] POST /orders, GET /api/tea and /src/new", []],
  ["- [ ] Cups at /cart/cups", [["/cart", "coding"]]],
  ["1) [] Tea at /tea\r\n2) [] Cups at /cups\r\n", [["/tea", "ghost"], ["/cups", "ghost"]]],
  ["- [x] Coupons: `src/CartCoupon.tsx`", [["/cart", "drift"]]],
  ["- [x] The cart (src/Cart.tsx) with its [numbers](src/One.tsx)", []],
  ["- [x] The cart: `Cart.tsx`, /cart and /cart/:number", []],
  ["Tea stands at /tea in `src/Tea.tsx`.", []],
])("what a plan says: %s", async (line, expected) => {
  // The app is the same for every row, so any difference in the result comes from the plan.
  const folder = write({
    "MASTER_PLAN.md": line,
    "src/router.tsx": `createBrowserRouter([{ path: "/cart", lazy: () => import("./Cart") }, { path: "/cart/:id", lazy: () => import("./One") }])`,
    "src/Cart.tsx": page(), "src/One.tsx": page(),
  });
  // Places that are built and without drift drop out, so an empty expected list means that the
  // plan changed no section.
  const changed = (await read(folder)).sections.filter(({ status, hasPlanDrift }) => status !== "built" || hasPlanDrift);
  // Drift hides the status: the row with the missing coupon file shows `drift` whatever the status
  // of the cart is.
  expect(changed.map(({ route, status, hasPlanDrift }) => [route, hasPlanDrift ? "drift" : status])).toEqual(expected);
});

test("completes addresses as the app's links do", async () => {
  // `/teas/3` fits the route `/teas/:id`, but `/nowhere` fits none.
  const folder = write({
    "src/router.tsx": `createBrowserRouter([{ path: "/teas", lazy: () => import("./Teas") }, { path: "/teas/:id", lazy: () => import("./One") }])`,
    "src/Teas.tsx": `export default () => <><Link to="/teas/3">Assam</Link><a href="/nowhere">Gone</a></>;`, "src/One.tsx": page(),
  });
  // Goes past the helper `read`, which hands on the index alone. The linked address comes after
  // the routes themselves, and the link that leads to no route is left out.
  expect((await new AppMaps().read(folder)).routes).toEqual(["/teas", "/teas/:id", "/teas/3"]);
});

test("reads again only what has changed, and sees all of that", async () => {
  const folder = write({ "src/router.tsx": `createBrowserRouter([{ path: "/cart", lazy: () => import("./Cart") }])`, "src/Cart.tsx": page("./Total"), "src/Total.tsx": page() });
  // One instance for all looks, since what it knows of a folder lives in it.
  const maps = new AppMaps();
  const first = await maps.read(folder);
  // `toBe` asks for the very same object. A map made again from unchanged files would be equal and
  // pass `toEqual`, but would show that the work was done twice.
  expect(await maps.read(folder)).toBe(first);
  expect(outline(first.index)).toEqual(["/cart Cart: Cart.tsx Total.tsx | "]);
  // Now the import goes through `@/`, which without a `tsconfig.json` is expected to lead into
  // `src`. One look has to see a changed file, a new one and a removed one together.
  write({ "src/Cart.tsx": page("@/Sum"), "src/Sum.tsx": page() }, folder);
  rmSync(join(folder, "src/Total.tsx"));
  expect(outline((await maps.read(folder)).index)).toEqual(["/cart Cart: Cart.tsx Sum.tsx | "]);
  // `Cart.tsx` isn't touched, yet its import of `@/Sum` now leads to `other/Sum.ts`. Reading only
  // changed files again is not enough here: where the imports of unchanged files lead has to be
  // worked out anew.
  write({ "tsconfig.json": `{ "compilerOptions": { "paths": { "@/*": ["./other/*"] } } }`, "other/Sum.ts": page() }, folder);
  // Sets both times of the file to one second after the start of 1970, while its text stays the
  // same.
  utimesSync(join(folder, "src/Sum.tsx"), 1, 1);
  // `src/Sum.tsx` still exists but nothing imports it any more. `other/Sum.ts` comes first because
  // the files are expected in the order of their whole paths, before `src/` is cut.
  expect(outline((await maps.read(folder)).index)).toEqual(["/cart Cart: other/Sum.ts Cart.tsx | "]);
});
