/** The client company's own web domain. */
export const clientCompanyDomain = "lindbrook.com";

export const jobberDomain = "getjobber.com";
/** Where the owner signs in to Jobber. */
export const jobberPortalHost = "secure.getjobber.com";

export const intuitDomain = "intuit.com";
