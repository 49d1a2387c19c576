/*
 * Checks when a link tells the site it leads to: if its words name another one, or if they name
 * none and the address carries more than a page's name.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, it } from "vitest";
import { MarkdownLink } from "./MarkdownLink.tsx";

it.each([
  ["https://bank.com", "http://thief.test/bank.com", "(thief.test)"],
  ["bank.com", "https://bank.com.thief.test/", "(bank.com.thief.test)"],
  ["**www.bank.com/login**", "https://thief.test", "(thief.test)"],
  ["https://bank.com/a", "https://www.bank.com/a", ""],
  ["bank.com", "https://login.bank.com/", ""],
  ["README.md", "https://github.test/readme", ""],
  ["2.1.0", "https://github.test/releases", ""],
  ["Their prices", "https://tea.test/prices", ""],
  ["The whole thread at forum.test", "http://thief.test/read", "(thief.test)"],
  ["The whole thread", "http://thief.test/go?code=4719", "(thief.test)"],
  ["Their prices at tea.test.", "https://tea.test/prices?page=2", ""],
])("%s, which leads to %s, tells of another site: %s", (label, target, told) => {
  // With the tags gone only visible text is left. The arrow of the second link comes from the
  // style, so it doesn't show up here.
  const text = renderToStaticMarkup(<MarkdownLink target={target} label={label}>{label}</MarkdownLink>).replace(/<[^>]*>/g, "");
  // An empty expectation adds no space either.
  expect(text).toBe(`${label}${told && ` ${told}`}`);
});
