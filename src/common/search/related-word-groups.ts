// Each line holds words that people use for the same thing or in one breath, so that a question finds what was once
// said in other words. A word may stand in several lines.
export const relatedWordGroups = `
accountant bookkeeper bookkeeping accounting cpa auditor
lawyer attorney solicitor counsel legal advocate
doctor physician dr clinic medical dentist
client customer buyer patron account lady guest consumer
employee staff worker hire colleague teammate crew personnel
intern trainee apprentice
boss manager owner supervisor lead director
supplier vendor wholesaler distributor seller dealer source
contractor subcontractor builder tradesman handyman
cleaner cleaning janitor housekeeper
landlord lessor owner property
tenant renter lessee
bank lender lending loan credit mortgage borrow financing
insurer insurance policy coverage premium claim
carrier courier freight shipping delivery shipper logistics deliver haul
company business firm organization corporation enterprise outfit employer
partner shareholder share stake owns ownership equity percent
price cost rate fee charge charges expense pay spend tariff dollars euros pounds amount
wage salary pay payroll earnings hourly compensation
cheap discount percent off reduction bargain rebate deal
expensive pricey high costly
invoice bill billing receipt statement
payment pay paid transfer deposit checkout transaction
refund repayment reimbursement chargeback return
quote estimate proposal bid offer
contract agreement deal lease terms
budget spending limit cap allowance
profit margin earnings revenue income turnover sales
tax vat irs duty gst
approve approval sign signature authorize permission consent confirm
money cash funds dollars
buy bought purchase order purchased acquire
sell sold sale selling sales
popular best favorite top bestselling
product item article goods merchandise
stock inventory warehouse storage supplies
meeting appointment call talk conference session
schedule calendar appointment date time booked planned
deadline due date until expire expires end
renew renewal renews subscription extend
subscription membership plan
cancel terminate quit unsubscribe stop
start begin launch open kickoff
finish end complete done conclude
leave left quit resigned departed last
late delay delayed overdue postponed slow took
busy busiest work demand peak
holiday vacation trip travel leave
trip travel fly flight journey visit
hotel sleep sleeping stay staying accommodation lodging room night nights
airport flight plane airline
car vehicle truck van auto automobile
tire tires wheel maintenance service inspection check
parking park permit car
drive driving driver road
fuel gas diesel petrol
house home building apartment property residence flat
shop store showroom premises
office workplace desk headquarters
warehouse storage depot building facility
room kitchen bathroom bedroom hall
garage shed carport
floor flooring tile tiles carpet covering parquet
patio terrace deck porch veranda
garden yard lawn landscaping plants
fence gate railing
roof roofing shingles gutter
wall drywall plaster
door entrance entry gate
key lock keys unlock
window windshield glass pane
paint painted color colour shade
pipe pipes piping tubing tube plumbing plumber
heating boiler furnace radiator heater hvac
cooling conditioner hvac air
light lights lamp lamps lighting bulb
electrician electrical wiring power electricity
water flood flooding leak flooded leaking
damage damaged broken harm
repair fix repaired fixing mend restore service
part component piece spare valve fitting
tool equipment drill saw hammer gear device
machine equipment device appliance
lend lent borrow borrowed loan
concrete cement dry cure
food eat meal dish dinner lunch foods
allergic allergy intolerant eat avoid
recipe cook cooked ingredient ingredients dish cooking
restaurant diner cafe eatery
drink coffee tea beverage
dog pet puppy cat animal
child kid son daughter children kids
mother mom mum parent
father dad parent
grandmother grandma granny
grandfather grandpa
brother sister sibling
wife husband spouse partner
wedding marriage married marry
birthday anniversary born
present gift likes
concert recital show performance gig play
party event celebration
fair exhibition expo tradeshow convention booth stand
gym fitness workout sport
health illness sick ill
medicine medication pill drug
school class teacher course
training onboarding train learn coaching induction
book novel read reading
music song audio
podcast audio recording episode show microphone
video film movie clip recording
photo picture image photograph snapshot
phone mobile cell smartphone telephone devices device
computer laptop pc notebook machine
screen display monitor
printer print printed printing
password passcode credential credentials login passphrase pin code
login signin log sign password access credentials
code pin number combination
vault safe keychain credentials passwords
alarm security system burglar disarm
camera cctv surveillance
wifi internet wireless network online wlan
email mail e-mail inbox message
contact reach call phone text message email
text sms message
letter post mail
newsletter mailing mailings campaign
brochure flyer flyers leaflet pamphlet catalog
logo emblem brand branding trademark icon
brand trademark branding name
name called nickname call
advertise advertising ad ads marketing promotion campaign
website site web page homepage webpage
dashboard overview panel report summary
report summary analysis overview
chart graph diagram plot
figure number metric value statistic
database db sql postgres mysql
server host hosted hosting machine cloud
production live prod
staging test sandbox
deploy deployment release rollout ship publish deploys releases version
version release update upgrade
bug error fault defect issue problem broke crash
crash crashes fail failure broken stop freeze breaks
fail fails failing work broken error
slow sluggish slowly lag performance speed laggy
fast quick speed rapid
test tests testing suite qa check
backup backups restore recovery snapshot
download export downloads extract
upload import
file document doc attachment
folder directory path location
repository repo git codebase
branch merge commit
api endpoint interface requests calls
limit limits throttle throttled cap quota restriction maximum
request call requests calls query
app application program software
install setup installed installation
settings configuration config preferences options
feature function functionality capability
design layout look style mockup
memory ram gb
button link menu
form checkout field input
user account member visitor
plan roadmap strategy
task todo job assignment
project job engagement assignment site
goal target objective aim
decide decided decision chose pick picked choose settled agreed
recommend recommended advise advised suggest advice suggestion
prefer preference favorite want rather
want wish need
avoid never dont shouldnt
rule rules policy guideline always must
complain complained complaint unhappy dissatisfied upset
happy satisfied pleased glad
problem trouble issue difficulty
reason because
lose lost losing missed
win won
competitor rival somebody
keep kept retain store hold
hide hid hidden stash under
write writing spelling spell text wording
translate translation translates language languages spanish french german
reply replies answer answers response respond
short brief concise long length
size dimension measurement meters feet inches
distance miles kilometers far
weather rain snow storm
day days date
week weekly weekend
year yearly annual
morning early
evening pm night tonight
spring summer autumn fall winter
address street location lives
city town place
country abroad nation
law regulation compliance rule
license licence permit permission certificate
id identifier number
plumber plumbing pipe pipes sink drain faucet tap toilet leak
electrician wiring wires outlet socket fuse lights power
carpenter joiner wood wooden timber oak pine furniture stairs steps
painter paint paints wall color
gardener garden mower lawn grass hedge plants flowers trees blades
mechanic garage engine brakes oil car truck
baker bakery bread rolls cake pastry
butcher meat beef chicken pork
chef cook kitchen menu
hairdresser barber haircut salon
dentist dental teeth tooth checkup
nurse hospital patient wound bandage care treatment
surgeon surgery operation hospital
pharmacy medicine drugs prescription
optician glasses eyes lenses sight
hearing ear ears deaf
vet veterinarian animal pet cat dog horse
judge court hearing trial lawsuit
police officer crime theft fraud stolen
notary deed certificate
architect plans drawing blueprint
designer design designs graphics ads pictures layout
photographer photos photograph pictures camera
journalist press article newspaper
teacher school class lesson pupil student homework
university college studies degree
driver drives license truck van
pilot flight plane
waiter table restaurant tip
landlord rent lease tenant unit apartment
tenant rent owes paid unit
rent rental monthly
neighbor next door noise
noise loud quiet sound
banker account bank
insurance insured warranty guarantee covered coverage
warranty guarantee covered repair years
claim damage compensation payout
accident crash dent damage injury injured
tax taxes irs filing return documents
documents papers paperwork files folder records
folder drawer cabinet binder shelf
receipt receipts bills invoices proof
passport visa travel abroad border
license permit certificate expires
expires runs valid until ends
deadline finish ready due
deposit upfront advance front half
discount reduction cheaper off percent voucher coupon
voucher gift card coupon
raise raised increase increased higher expensive
lower reduced decrease cheaper
owe owes debt unpaid overdue late
terms conditions days
ticket admission entry entrance fee event
conference event seminar congress talk
rehearsal rehearses practice practices
orchestra choir band music musicians
theater cinema stage play movie
church mass wedding funeral
airport lands arrives departure terminal flight plane
arrive arrives comes come lands delivers delivered
depart departure leaves leave
train station railway track
bus stop ride
bike bicycle cycling
boat ship harbor sail
pick collect fetch
delivery delivers arrives package parcel
box boxes carton package pallet
hotel booked reservation reserve
book booked reserve reserved reservation table
restaurant table dinner lunch booked
breakfast morning coffee
vegetarian vegan meat diet
diet weigh weight kilos pounds fat
weight kilos kg pounds carry load heavy
height tall meters feet
width wide narrow
temperature warm warmer hot heat cold degrees
heat heating pump warm
cold freezing ice winter
wind storm weather forecast
forecast weather rain sun
summer june july august
winter december january february
spring march april may
autumn fall september october november
weekend saturday sunday
weekday monday tuesday wednesday thursday friday
monthly month months
weekly week weeks
often twice times every
oven stove fridge freezer dishwasher washer appliance
chair chairs table sofa furniture desk
bed mattress sleep bedroom
elevator lift
stairs steps staircase ladder
basement cellar attic loft
corridor hall hallway floor
pool swimming chemicals chlorine
shed barn hut
terrace outside outdoor patio balcony
window glass curtain blinds
battery batteries cells charge charger
cable wire plug adapter
tire tires wheel wheels flat
trailer truck tow
dent scratch damaged door
wash washed clean cleaned cleans
dirty dust stain
trash garbage waste recycling
store keep kept archive
hide secret private confidential
access see allowed permission may
forbidden banned never prohibited
approve approves decides decision request
vacation holiday leave absence off
sick ill illness absent
home remote office
salary salaries wage wages payroll paid
bonus commission extra
hire hired fired dismissed
interview candidate applicant application
speaks language languages portuguese spanish french german italian translate
foreign abroad international
programming language code written kotlin java python javascript typescript
mobile app phone android ios ipad tablet
internal intranet network
reachable down offline outage unavailable maintenance
online available
search query queries find
typo typos misspelled spelling
undo revert rollback back
release version update rollout
domain address url registered registrar
renew expire expires registered until
weather service api
calls requests limit query
format pdf excel csv word
logo brand first page
visitors traffic clicks
branch location subsidiary opened expand
open opened opening start
close closed closing shut
mother mom parent grandmother aunt family
father dad uncle grandfather family
aunt uncle cousin family
baby newborn child
friend buddy pal
dislike hate never avoid
likes love loves favorite flavor
eat eats food dinner flavor
drink drinks water wine beer
wine beer alcohol
smoke smoking cigarette
material made fabric wood metal steel plastic
metal steel iron aluminum copper
stone brick concrete marble
paper sheet sheets
printer prints poster posters
poster posters banner banners sign
picture pictures photo photos image
`;
