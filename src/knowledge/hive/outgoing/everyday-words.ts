/** They join the others, and say nothing by themselves. */
export const smallWords = `
a an the all any and are as at be by do for from had has have how if in into is it its me more most my new no none not now of
off on only or other our out over own per that them then there these this those to under up us via what when where which who
with without yes you your less before after between since until each every
`;

/**
 * What pages call their parts, and owners their tasks. Only these words leave this computer: nothing else tells a button
 * from a customer's name. So no first name may stand here, however useful ("Bill", "Mark", "Will", "May").
 */
export const everydayWords = `
accept activate add adjust allow answer apply approve archive arrange ask assign attach authorize begin block book browse build
buy calculate call cancel change charge check choose clear click clone close collapse collect combine compare complete configure
confirm connect continue convert copy count create customize cut deactivate decline delete deploy detach disable disconnect
discard dismiss dispatch display download drag drop duplicate edit email enable end enter exclude expand export extract fetch fill
filter find finish fix follow forward generate get give go group harvest hide import include insert install invite join keep learn
leave like link list load lock log look make manage match merge modify move mute name open order organize pause pay pick pin place
play post press preview print process publish pull push put read receive reconnect record redeem redo refresh refund register reject
release reload remind remove rename renew reorder replace reply report request reschedule resend reset resolve restore resume retry
return review revoke run save scan schedule scroll search see select send set share show sign skip sort split start stop submit
subscribe swap switch sync tag take test toggle track transfer translate turn type unassign undo unlink unlock unpublish unsubscribe
update upgrade downgrade upload use validate verify view visit watch write zoom

account accounting activity ad address admin advanced agenda agreement alert amount analytics announcement answer api app appointment
approval area article asset attachment attendance audience audit authentication author automation availability back backup balance
bank banner basic batch bid billing blog board booking box branch brand browser bucket budget bug business button calendar campaign
card cart case category cell center channel chart chat checkbox checkout class client code collection column comment commission
commit company compliance connection console contact content contract conversation cookie cost country coupon course credential
credit currency customer dashboard data database date deal debit delivery demo department deposit description design detail device
dialog directory discount discussion dns document domain donation draft drive dropdown employee endpoint engagement entry environment
error estimate event expense export extension faq feature feed feedback fee field file finance folder font footer forecast form format
forum fulfillment function funnel gallery general gift goal guest guide header help history home homepage host hour hub icon id image
inbox income index info information input inquiry insight instance insurance integration inventory invitation invoice issue item job
key keyword label language layout lead lesson level library license limit line listing live loan local location login logo loyalty mail
main management manager map marketing marketplace measure media meeting member membership menu message method metric mobile mode model
module money monitor navigation network newsletter note notice notification number object offer office online option organization
outbox outlet output overview owner package page panel parameter part partner password payee payer payment payout payroll performance
period permission phone photo picture pipeline plan platform plugin policy popup portal portfolio position preference price pricing
priority privacy product profile program progress project promotion property proposal provider purchase quality quantity queue quota
quote range rate rating reason receipt recipient reference region registration reminder reporting repository reservation resource
response result revenue reward risk role room route row rule salary sale sample scope screen script secret section security segment
seller seo server service session setting setup sheet shift shipment shipping shop sidebar signature site size sku slot snapshot social
software source space spreadsheet staff stage statement statistic stats status stock storage store style subject submission
subscriber subscription subtotal summary supplier support survey tab table target task tax team template tenant term text theme thread
ticket time timeline timer timesheet title token tool toolbar topic total traffic training transaction trash trend trial trip unit url
usage user value variable variant vendor version video visibility visitor visit volume voucher wallet warehouse warranty web webhook
webinar website widget window work worker workflow workspace zone

active adult basket city confirmation done logout state street success town username about

actual annual archived automatic available best big billable canceled cancelled cheap cheapest closed custom daily default
deleted different due early empty expired external failed fast favorite featured final first free full future high hourly inactive
incoming internal large last late latest low lowest highest manual monthly multiple newest next oldest old outgoing outstanding overdue
paid partial past pending personal popular previous primary private public quarterly quick ready recent recurring related remote
scheduled secondary selected shared short single small sold sent standard successful temporary top unassigned unpaid unread unsent
upcoming urgent verified weekly whole wrong yearly

today yesterday tomorrow minute day week weekend month quarter year morning afternoon evening night
monday tuesday wednesday thursday friday saturday sunday

csv pdf excel xlsx json xml html zip png jpg svg doc docx txt ical
google gmail youtube outlook microsoft apple amazon paypal stripe quickbooks xero slack github gitlab zapier shopify jobber cloudflare
turnstile hubspot salesforce mailchimp twilio facebook instagram linkedin whatsapp wordpress dropbox notion trello asana zendesk
react vue angular svelte next node deno express nest typescript javascript python django flask java kotlin swift rust php laravel
rails css tailwind vite webpack prisma sql sqlite postgres postgresql mysql mongodb redis graphql rest oauth jwt docker kubernetes
supabase firebase vercel netlify aws azure playwright vitest jest zod

http https www en v1 v2 v3 email readonly self healed mutation addon subtab nav
btn div span li ul ol td tr th nth child has aria role href testid textarea button main primary
`;
