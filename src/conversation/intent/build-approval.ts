/** How the prompt begins that the studio sends once the owner has chosen what to build of an inspected app. */
export const approvedScope = /^\[✅\s*X-RAY\s+SCOPE\s+APPROVED\]/i;

const approval = new RegExp(
  "^(?:yes[,! ]+)?(?:go ahead(?: and build(?: it)?)?|proceed(?: (?:&|and) build(?: it)?)?|approve(?: scope)?|"
    + "build it(?: now)?|looks good[ ,.;:!–—-]+build it|do it|ship it)[!.]*$",
  "i",
);

/** The owner lets a build begin, and says nothing else. */
export function isBuildApprovalPhrase(prompt: string): boolean {
  const text = prompt.trim();
  return approvedScope.test(text) || (text.length <= 90 && approval.test(text.replace(/\s+/g, " ")));
}
