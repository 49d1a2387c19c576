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
want wish would need
avoid never dont shouldnt
rule rules policy guideline always must
complain complained complaint unhappy dissatisfied upset
happy satisfied pleased glad
problem trouble issue difficulty
reason why because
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
weight heavy pounds kilos
distance miles kilometers far
weather rain snow storm
day days date
week weekly weekend
month monthly
year yearly annual
morning am early
evening pm night tonight
spring summer autumn fall winter
address street location where lives
city town place
country abroad nation
law regulation compliance rule
license licence permit permission certificate
id identifier number
`;
