/** What a project may be called that anybody says of his own. */
const commonNames = new Set(
  `accounting api app blog booking bookings budget calendar clients crm customers dashboard demo docs emails events expenses finance finances hours inventory invoice invoices leads mails marketing menu
  newsletter note notes orders payments payroll photos portfolio prices project quotes recipes reports sales schedule shop site social staff store support tasks taxes team test tracker web website`.split(/\s+/),
);

export function isCommonName(name: string): boolean {
  return commonNames.has(name.trim().toLowerCase());
}
