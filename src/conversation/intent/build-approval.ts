/** How the prompt begins that the studio sends once the owner has chosen what to build of an inspected app. */
export const approvedScope = /^\[✅\s*X-RAY\s+SCOPE\s+APPROVED\]/i;

const approval = new RegExp(
  "^(?:(?:yes|ok|okay|great|perfect|please)[,.! ]+){0,3}(?:go ahead(?: and build(?: it)?)?|proceed(?: (?:&|and) build(?: it)?)?|approve(?: scope)?|"
    + "build it|looks good[ ,.;:!–—-]+build it|do it|ship it)(?: now)?(?:,? (?:please|thanks|thank you))?[^\\p{L}\\p{N}?]*$",
  "iu",
);

/** The owner lets a build begin, and says nothing else. */
export function isBuildApprovalPhrase(prompt: string): boolean {
  const text = prompt.trim();
  return approvedScope.test(text) || (text.length <= 90 && approval.test(text.replace(/\s+/g, " ")));
}
