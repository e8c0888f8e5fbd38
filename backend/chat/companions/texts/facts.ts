import { parseLines } from '../line-picker'

/** Lines with facts about an animal and its space, by topic. The most informative line of each topic is first. */
export const ANIMAL_FACTS = parseLines(`
## food
{feeder}在{fedAt}放了{fedPortions}份，今天一共{portions}份。
今天记下来的一顿是{mealToday}，{mealFinished}。
今天记下来的一顿是{mealToday}。
{unfed}今天还没有放过粮，至少记录里没有。
上一次记下来的饭是{mealAt}的{mealBefore}。
我平时吃的是{diet}。
{feeder}到今天为止给过{portionsEver}份，一份一份都记着。

## cannot-food
今天吃没吃，没有人记下来，我说了不算数。
这一顿的账没有记录，我不能替自己作证。
饭碗那边没有设备，吃了多少我说不准。

## drink
{space}里没有替我数水的东西，喝了多少我说不准。
水碗没有联网，这件事只有你看得见。

## water
水里的TDS是{tdsHigh}，比你设的上限高了，换掉四分之一会舒服很多。
水里的TDS只有{tdsLow}，比你设的下限低，先别再加纯水。
TDS现在是{tdsFine}，在你设的{tdsRange}之间。
水位{level}%，过滤{filterOn}。
水位{level}%，过滤{filterOff}，记得看一眼是不是你关的。
上一次换水是{waterChangedAt}，换了{waterShare}。
水位{level}%。

## warm
{space}现在{tempHigh}℃，超过你设的上限了，先看看加热棒和室温。
{space}现在只有{tempLow}℃，低于你设的下限，先看看加热棒是不是还亮着。
{space}现在{tempFine}℃，在你设的{tempRange}℃里面。
{space}现在{temp}℃，我这个品种舒服的是{breedWarmth}。
{space}现在{temp}℃。
{awayDevice}从{awaySince}起就没有回音，所以现在几度我不知道。
我这个品种舒服的温度是{breedWarmth}，你可以照着看看。

## cannot-warm
我身边没有温度计，几度我说不准。
这里没有量温度的设备，你的手比我准。

## humid
{space}的湿度是{humidity}%，我这个品种喜欢{breedHumidity}。
{space}的湿度是{humidity}%。
{awayDevice}从{awaySince}起就没有回音，湿度我看不到。

## cannot-humid cannot-water
这个没有设备在量，我不能乱说一个数。

## light
灯{lampOff}。
灯开着，亮度{lampOn}%。
{awayDevice}从{awaySince}起就没有回音，灯亮没亮我说不准。

## cannot-light
我这里没有能联网的灯，亮不亮你一抬头就知道。

## sleep
现在{late}，这个点还问我睡没睡的人，自己也没睡。
{sleptAt}记过一觉：{sleptFor}，睡在{sleptIn}。
{sleptAt}记过一觉，{sleptFor}。

## age
今天就是我生日，满{birthdayToday}岁。
我{age}了，再过{toBirthday}天又要过生日。
我的生日是{birthday}，档案里写着呢。
我来你家第{homeDays}天了。
我这个品种一般能陪人{breedLife}。

## life
我这个品种一般能陪人{breedLife}。

## cannot-age
我的生日没有写进档案，几岁只能靠你记。

## weight
{weighedAt}称的是{weighed}，比再上一次重了{heavier}。
{weighedAt}称的是{weighed}，比再上一次轻了{lighter}。
{weighedAt}称的是{weighed}。
档案里写的是{weight}。
我这个品种一般是{breedWeight}。
{sizeAt}量过，{size}。
档案里写着体长{length}。

## cannot-weight
最近没有称过，几斤几两我不能凭感觉说。

## shot
{shotAt}做过{shot}。
上次驱虫是{dewormed}天前，体内的一般三个月一次。
上次疫苗是{vaccinated}天前，一年一次别忘了。
下次的日子写着{nextVisit}。
档案里写着我{neutered}。

## cannot-shot
疫苗和驱虫的日子没有记下来，翻一下我的小本子吧。

## doctor
{doctorAt}看过医生，是{doctorFor}，医生说“{advice}”。
{doctorAt}看过医生，是{doctorFor}。
下次要去的日子写着{nextVisit}。

## cannot-doctor
看医生的事没有记录，我也不打算主动提。

## groom
{careAt}刚{care}过。
{shedAt}蜕过一次皮。
上次蜕皮是{shed}天前。
我的毛色写的是{coat}，弄乱了要负责。

## cannot-groom
上次打理是哪天没有记下来，我不急。

## play
{playedAt}玩了{playedFor}，用的是{toy}。
{playedAt}玩了{playedFor}。
你在{momentAt}记过一笔：“{moment}”。

## cannot-play
最近玩没玩没有记录，那就当没玩过。

## walk
{outAt}出去过一趟，{outFor}。
档案里写着我的遛弯时间：{walkTime}。

## cannot-walk
最近一次出门没有记下来，我建议今天补一条。

## friends
和我一起住在{space}的是{neighbours}。
{alone}里现在只有我一个。
我{homeless}，先住在你手机里。

## breed
我是{breed}，{sex}，毛色{coat}。
我是{breed}，{sex}。
我是{breed}，老家在{breedOrigin}。
我是{breed}。

## cannot-breed
我的品种没有写进档案，这样更神秘。

## grow
{sizeAt}量过，{size}。
档案里写着体长{length}。
{weighedAt}称的是{weighed}，比再上一次重了{heavier}。
我{age}了。

## place
我住在{space}，现在{temp}℃，湿度{humidity}%。
我住在{space}，现在{temp}℃。
我住在{space}，同住的还有{neighbours}。
我住在{space}。
我{homeless}，在“空间”里给我挑一个吧。

## clock
现在{clock}，{date}，{weekday}。
我这边的钟是{clock}。

## weather
外面的天气我看不到，只知道{space}里是{temp}℃。

## cannot-weather
外面的天气我看不到，你开窗替我闻一下。

## doing
{feeder}在{fedAt}放过粮，我刚忙完那件事。
现在{part}{clock}，我这边一切照旧。
{space}里{temp}℃，适合什么都不干。
你在{momentAt}记过一笔：“{moment}”，差不多就是那样。
你在档案里写过：“{feature}”，我还是那样。

## who
我是{me}的AI伙伴：档案和设备的读数是真的，说话的样子是照着{me}想出来的。
屋里那个热乎乎的才是{me}本尊，我替{me}打字。
我只知道你记下来的事和设备量到的数，别的我会直说不知道。
`)

/** Lines with facts about a plant and its space, by topic. */
export const PLANT_FACTS = parseLines(`
## water drink food
你写的是每{waterDays}天浇一次，先用手指探一下土，干到一指深再浇。
我这个品种大约{breedWater}浇一次。
我的盆径是{potSize}厘米，浇到盆底出水就够了。
档案里没有写多久浇一次，那就听土的：干了再说。
叶子会告诉你：软下来是渴了，发黄多半是喝多了。

## warm
{space}现在{temp}℃，我舒服的是{breedWarmth}。
{space}现在{temp}℃。
{awayDevice}从{awaySince}起就没有回音，现在几度我不知道。
我舒服的温度是{breedWarmth}。

## cannot-warm cannot-humid
我身边没有在线的温湿度计，不能乱说一个数。

## humid
{space}的湿度是{humidity}%。

## light
灯开着，亮度{lampOn}%。
灯{lampOff}，现在只靠窗户。
{awayDevice}从{awaySince}起就没有回音，灯亮没亮我说不准。
档案里写着我喜欢{likesLight}。
我这个品种喜欢{breedLight}。

## cannot-light
这里没有能联网的灯，光够不够，看我往哪边歪就知道。

## age
今天是我的生日，满{birthdayToday}岁。
我{age}了，都是一片叶子一片叶子过来的。
我的生日写的是{birthday}。

## cannot-age
我是哪天发芽的没有人记下来，大概是个晴天。

## grow
{leavesAt}记过{leaves}片新叶。
{sizeAt}量过，{size}。
上次换盆是{repotted}天前，根应该已经认识新土了。
我{age}了，还在长。

## cannot-grow
最近没有量过我，你拿尺子来，我站直。

## groom
上次换盆是{repotted}天前。
盆径{potSize}厘米，根碰到边了我会告诉你：水一浇就从底下跑掉。

## cannot-groom
上次换盆没有记录，看看盆底有没有根探出头来。

## friends
和我一起待在{space}的是{neighbours}。
{alone}里现在只有我一盆。

## breed
我是{breed}，老家在{breedOrigin}。
我是{breed}。

## weight
我是连盆一起算的，所以拒绝回答。

## place
我在{space}，现在{temp}℃。
我在{space}，旁边是{neighbours}。
我在{space}。

## clock
现在{clock}，{date}，{weekday}。
我只分有光和没光，不过手机说现在{clock}。

## weather
外面的天气我看不到，只知道{space}里是{temp}℃。

## cannot-weather
天气预报我看不到，窗边的光我倒是很熟。

## doing
现在{part}{clock}，一切照旧。
你写过我：“{feature}”。

## sleep
现在{late}，没有光，我在休息，你也该休息了。
现在{part}{clock}。

## who
我是{me}的AI伙伴：档案和设备的读数是真的，说话的样子是照着{me}想出来的。
花盆里那位才是{me}本尊，我替{me}打字。

## shot doctor
植物不打针，不过新来的花草先单独放两周，虫子就不会串门。
`)

/** Lines with facts about plants that stand or float in water, by topic. */
export const WATER_PLANT_FACTS = {
  ...PLANT_FACTS,
  ...parseLines(`
## water drink food
你写的是每{waterDays}天添一次水，水面低了就提前。
水面低了就添一点，别等泥露出来。
添水用放了一天的自来水就好，贴着盆边慢慢倒。
`),
}

/** Answers to a repeated question, if all known facts have been told already. */
export const REPEATED_QUESTION_LINES = [
  '这是你第{times}次问我这个，答案没有变。',
  '第{times}遍了，我数着呢。',
  '你已经问了{times}次，是不是在等我改口？',
]
