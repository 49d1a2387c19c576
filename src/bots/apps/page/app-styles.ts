/**
 * The look of all apps. Pages that bots write use the same classes. Such a page scrolls by itself: the bar below a wide
 * table stays in sight, and so do its headings.
 */
export const appStyles = `
:root { color-scheme: dark; --line: #27272a; --raised: #111116; --soft: #a1a1aa; --accent: #fde68a; --failed: #f04747; --done: #34d399 }
* { box-sizing: border-box }
body { margin: 0; padding: 12px; background: #0a0a0d; color: #f4f4f6; font: 13px/1.5 Inter, system-ui, sans-serif }
h1, h2, h3 { margin: 0 0 8px; font-size: 15px }
p { margin: 0 0 10px }
ul { margin: 0; padding: 0; list-style: none }
a { color: var(--accent) }
.card { min-width: 0; padding: 12px; border: 1px solid var(--line); border-radius: 8px; background: var(--raised); overflow: auto }
.card-header { display: flex; flex-wrap: wrap; gap: 8px; align-items: center; justify-content: space-between; margin-bottom: 10px }
.card-header h2 { margin: 0; font-size: 12px }
.badge-gold { color: var(--accent) }
.badge-red { color: var(--failed) }
.pill { padding: 2px 8px; border: 1px solid var(--line); border-radius: 999px; color: var(--soft); font-size: 11px }
.hint { margin: 8px 0; color: var(--soft) }
:where(button, input[type=button], input[type=submit]), .btn { min-height: 30px; padding: 4px 12px; border: 1px solid #3f3f46; border-radius: 8px; background: #18181e; color: inherit; font: inherit; cursor: pointer }
:where(button):hover, .btn:hover { background: #202027 }
.btn-primary { border-color: transparent; background: var(--accent); color: #1c1917 }
.btn-primary:hover { background: #fef0b4 }
.btn-danger { border-color: var(--failed); color: var(--failed) }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px }
:where(input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=button], [type=submit]), textarea, select), .input {
  min-height: 30px; padding: 4px 8px; border: 1px solid #3f3f46; border-radius: 8px; background: #0a0a0d; color: inherit; font: inherit
}
.input { width: 100% }
:where(td) .input { min-width: 9ch; padding-inline: 6px }
:where(td) .input[type=date] { min-width: 15ch }
.label { display: grid; gap: 4px; color: var(--soft); font-size: 12px }
.label .input { color: #f4f4f6 }
:where(.card, form, .own-page):where(:not(.form-row, .row, .grid-2, .grid-3)) > :where(.input, .label) + :where(.input, .label, .btn, button) { margin-top: 8px }
.form-row { display: flex; flex-wrap: wrap; gap: 8px; align-items: end; margin: 10px 0 }
.grid-2, .grid-3 { display: grid; gap: 12px }
.grid-2 + .grid-2 { margin-top: 12px }
.grid-2 { grid-template-columns: repeat(auto-fit, minmax(min(100%, 320px), 1fr)) }
.grid-3 { grid-template-columns: repeat(auto-fit, minmax(min(100%, 180px), 1fr)) }
:where(table), .table { width: 100%; border-collapse: collapse }
:where(th, td), .table th, .table td { padding: 6px 8px; border-bottom: 1px solid var(--line); text-align: left }
:where(th), .table th { color: var(--soft); font-weight: 500 }
.row { display: flex; gap: 8px; align-items: center; justify-content: space-between; padding: 6px 0; border-top: 1px solid var(--line) }
.row .btn { flex: none }
.result { display: block; margin-top: 12px; color: var(--done) }
#quickNotesPad { height: 110px; margin-bottom: 8px; font-family: ui-monospace, monospace }
#customBotInjectedBody > :first-child { margin-top: 0 }
:where(#customBotInjectedBody > .card + .card) { margin-top: 12px }
.own-page { max-height: calc(100dvh - 24px) }
.own-page :where(thead th) { position: sticky; top: -12px; background: linear-gradient(var(--line), var(--line)) bottom / 100% 1px no-repeat, var(--raised) }
.own-page > footer { position: sticky; left: 0; margin-top: 16px; color: #71717a; font-size: 10px }
:where([data-look=own]) { color-scheme: light }
:where([data-look=own]) body { background: #fff; color: #111 }
:where([data-look=own]) .card { padding: 0; border: 0; background: none }
:where([data-look=own]) :is(button, input, textarea, select) { background: Field; color: FieldText }
.below { margin-top: 12px }
.stack { margin: 10px 0 }
.stack h3 { margin: 0; font-size: 13px }
.stack li { color: var(--soft) }
/* For fingers. Into a smaller text, some phones zoom as soon as it is typed in. */
@media (pointer: coarse) {
  :where(button, input[type=button], input[type=submit]), .btn { min-height: 44px }
  :where(input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=button], [type=submit]), textarea, select), .input { min-height: 44px; font-size: 16px }
  :where(input[type=checkbox], input[type=radio]) { width: 22px; height: 22px }
}
@media print { .not-printed:not(:has(.printed)), body:has(.printed) :not(:has(.printed), .printed, .printed *), button { display: none } body { background: #fff; color: #000 } .card { max-height: none; border: 0; background: none } }
.proof { position: relative; max-height: 310px; max-width: 553px; margin: 0 auto 10px; aspect-ratio: 25 / 14; border: 2px dashed #f04747; background: #18181e }
#artwork { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover }
.safe-zone { position: absolute; inset: 2%; border: 2px dashed #22d3ee }
#zoneGrid { position: absolute; inset: 6%; display: grid; grid-template-columns: repeat(5, 1fr); gap: 4px; opacity: 0.85 }
#zoneGrid span { display: grid; place-items: center; border: 1px solid var(--soft); font-size: 11px; text-align: center }
#zoneGrid .artwork { grid-column: span 3 }
`;
