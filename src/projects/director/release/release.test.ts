// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { detectReleaseModeIntent, isDirectorStatusReportRequest, releaseWishIn } from "./release-intents.ts";
import { directorServerDefaults } from "./server-defaults.ts";
import { classifyServerEnvironment, getCanonicalProjectDomain, resolveProjectServerTargets, rewriteUrlForDirectorStage, wantsLiveServerCheck } from "./server-targets.ts";

const targets = { testServerUrl: "http://localhost:3020", liveServerUrl: "https://tea.example" };

it.each([
  [null, { testServerUrl: "http://localhost:3000", liveServerUrl: "" }],
  [{ projectName: "Lindbrook Field Ops" }, { testServerUrl: "http://localhost:3020", liveServerUrl: "https://lindbrook.com" }],
  [{ targetUrl: "http://127.0.0.1:5173/", liveServerUrl: "https://tea.example//" }, { testServerUrl: "http://127.0.0.1:5173", liveServerUrl: "https://tea.example" }],
  [{ targetUrl: "localhost:5173" }, { testServerUrl: "http://localhost:5173", liveServerUrl: "" }],
  [{ targetUrl: " 5173 " }, { testServerUrl: "http://localhost:5173", liveServerUrl: "" }],
  [{ targetUrl: "http://0.0.0.0:8000/" }, { testServerUrl: "http://localhost:8000", liveServerUrl: "" }],
  [{ testServerUrl: "http://devbox/" }, { testServerUrl: "http://devbox", liveServerUrl: "" }],
  [{ targetUrl: "http://192.168.1.4:5173" }, { testServerUrl: "http://192.168.1.4:5173", liveServerUrl: "" }],
  [{ targetUrl: "not yet", liveServerUrl: "tea.example" }, { testServerUrl: "http://localhost:3000", liveServerUrl: "https://tea.example" }],
  [{ targetUrl: "bäckerei.example" }, { testServerUrl: "http://localhost:3000", liveServerUrl: "https://bäckerei.example" }],
  [{ targetUrl: "shop.tea.example/" }, { testServerUrl: "http://localhost:3000", liveServerUrl: "https://shop.tea.example" }],
  [{ targetUrl: "https://tea.example" }, { testServerUrl: "http://localhost:3000", liveServerUrl: "https://tea.example" }],
])("finds the servers of %j", (project, servers) => expect(resolveProjectServerTargets(project)).toEqual(servers));

it("has a test server also where the owner has emptied the field", () => {
  // A single space is truthy, so without the trim it would be taken as the address. The changed
  // defaults go in as an argument, which leaves the stored settings alone for the other tests.
  expect(resolveProjectServerTargets(null, "", { ...directorServerDefaults.getState(), fallbackTestServerUrl: " " }).testServerUrl).toBe("http://localhost:3000");
});

it.each([
  ["http://localhost:9/x", "test_server"],
  ["https://www.tea.example/x", "live_server"],
  ["https://app.tea.example", "live_server"],
  ["https://green-tea.example", "external"],
  ["", "external"],
])("knows whose %j is", (address, environment) => expect(classifyServerEnvironment(address, targets)).toBe(environment));

it("needs the port of a test server elsewhere", () => {
  // Neither address is local, so here the outcome hangs on the name and port together.
  const staging = { testServerUrl: "http://staging.example:8080", liveServerUrl: "https://example.com" };
  expect(classifyServerEnvironment("http://staging.example:8080/x", staging)).toBe("test_server");
  // Same name, but no port against 8080. It isn't the live site either, as "staging.example"
  // doesn't end in ".example.com".
  expect(classifyServerEnvironment("http://staging.example/x", staging)).toBe("external");
});

// The first row shows that path, query and hash survive the move. In the second the owner's words
// outweigh the stage, which alone would have led to the test server. Once the live site is
// verified, a live address stays live, and an external one stays put in a testing stage too.
it.each([
  ["local_test_qa", "https://tea.example/clients?tab=a#b", "", "http://localhost:3020/clients?tab=a#b"],
  ["local_test_qa", "https://tea.example/clients", "Please check the live site", "https://tea.example/clients"],
  ["live_verify_qa", "http://localhost:3020/clients", "", "https://tea.example/clients"],
  ["live_verified_complete", "https://tea.example/clients", "", "https://tea.example/clients"],
  ["local_test_qa", "https://mail.example/", "", "https://mail.example/"],
] as const)("in stage %s leads %s (%s) to %s", (activeStage, requestedUrl, userPrompt, effectiveUrl) => {
  expect(rewriteUrlForDirectorStage({ requestedUrl, activeStage, userPrompt, targets }).effectiveUrl).toBe(effectiveUrl);
});

it("names the site that the project is known by", () => {
  // A local target is no public name, and no other source gives a live server, so nothing is left
  // to name.
  expect(getCanonicalProjectDomain({ targetUrl: "http://localhost:3000" })).toBe("");
  expect(getCanonicalProjectDomain({ liveServerUrl: "www.Tea.example/x" })).toBe("tea.example");
});

// "Don't worry. Test the live website" passes because a refusal reaches no further than the end of
// its sentence. "Check the live chat" fails since "live" has to be followed by a word for a site,
// by punctuation, by one of a few small words or by the end. "Fix the bug on the live site" names
// the site but has no verb of checking.
it.each([
  ["please check the live site", true],
  ["do not open the live site yet", false],
  ["Don't worry. Test the live website", true],
  ["Run QA on our live site", true],
  ["does the cart work on live", true],
  ["test it on staging, not live", false],
  ["check the live chat", false],
  ["Fix the bug on the live site", false],
  ["open the shop", false],
])("hears in %j whether the live site is meant: %s", (text, isMeant) => expect(wantsLiveServerCheck(text)).toBe(isMeant));

// "auto push it to live" also fits the pattern for pushing now, so it comes out right only because
// full auto stands earlier in the list. "don't push live" still gives the push: refusals are
// weighed in releaseWishIn, not here.
it.each([
  ["auto push it to live", "full_auto_to_live"],
  ["Switch to full auto to live", "full_auto_to_live"],
  ["ask me before going live", "review_before_live"],
  ["don't push live", "push_live_now"],
  ["deploy it to the live server now", "push_live_now"],
  ["the live show was great", null],
])("hears in %j the intent %s", (text, intent) => expect(detectReleaseModeIntent(text)).toBe(intent));

// "Review before live" keeps its wish although it contains "before", because words of time cancel
// only a push. "Push live, please" is an order and "Push live prices" is not: after "live" must
// come the end, punctuation or one of a few listed words. "Write a script that can deploy to
// production" fails since the other orders have to begin the text, apart from a polite opening.
it.each([
  ["Push it live now", "push_live_now"],
  ["Review before live", "review_before_live"],
  ["Don't push live yet", null],
  ["Mend the cart before we push live", null],
  ["Please deploy the new cart to production.", "push_live_now"],
  ["Put the shop online now", "push_live_now"],
  ["Don't deploy it to production", null],
  ["Push notifications to live users", null],
  ["Push live prices to the order page", null],
  ["Push live, please", "push_live_now"],
  ["Put it online", null],
  ["Deploy the app to the test server", null],
  ["Write a script that can deploy to production", null],
])("takes %j for the wish %s", (text, wish) => expect(releaseWishIn(text)).toBe(wish));

// The words that ask for the report are cut out, and whatever is left over must be harmless
// filler. "Show me the QA report" leaves nothing, which passes as well.
it.each(["Read me the report", "Show me the QA report", "give me an update", "any open bugs?", "check in on the build", "How is the plan going?", "Hows the build going", "How's the project going?"])("hears a question for the report in %j", (text) => {
  expect(isDirectorStatusReportRequest(text)).toBe(true);
});
