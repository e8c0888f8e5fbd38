/**
 * Animals that the pet choice may recommend, one a line, by the name of their breed:
 * name | how much room, time, money and experience it needs, from 1 to 4 | what it gives | whom or what it bothers | about it
 */
const LINES = `
斗鱼 | 1 1 1 1 | watch easy | | 一只一缸，鳍像绸缎，会跟着你的手指游
孔雀鱼 | 1 1 1 1 | watch easy | | 一小群就很热闹，也最肯原谅新手
金鱼 | 2 1 2 1 | watch easy | | 看见你走近，就会游过来讨吃的
红绿灯鱼 | 2 1 2 2 | watch | | 成群游过水草时，像一条会拐弯的灯带
七彩神仙 | 3 3 4 4 | watch | | 水要又暖又软，养好了是一缸会动的画
小丑鱼 | 2 3 4 3 | watch | | 守着自己的海葵过日子，性格一点也不怕生
樱花虾 | 1 1 1 1 | watch easy | | 整天低头捡东西吃，一个小草缸就能看很久
麝香龟 | 1 1 2 1 | watch easy | | 长大了也只有手掌大，整天在水里散步
中华草龟 | 2 1 1 1 | watch easy | | 皮实长寿，慢慢会认得每天喂它的人
赫曼陆龟 | 3 2 3 3 | watch | pets | 晴天要晒太阳，走起路来总像有要紧事
豹纹守宫 | 1 1 2 1 | watch easy | insects pets | 白天睡觉，傍晚出来散步，一个小箱子就是家
睫角守宫 | 1 1 2 2 | watch easy | pets | 吃果泥就能养好，脚掌会粘在玻璃上
鬃狮蜥 | 2 2 3 2 | watch play | insects pets | 爱晒灯，也愿意趴在你的手臂上发呆
中华田园猫 | 2 2 2 1 | cuddle play easy | allergy hair | 聪明强健，会自己安排一天，晚上再来找你
英国短毛猫 | 2 2 3 1 | cuddle watch easy | allergy hair | 圆脸，安静，喜欢待在看得见你的地方
布偶猫 | 2 3 4 2 | cuddle watch | allergy hair | 抱起来就软成一团，走到哪里跟到哪里
狸花猫 | 3 2 2 2 | play easy | allergy hair kids | 身手好，有主意，和你玩捉迷藏从不认输
贵宾犬 | 2 3 3 2 | cuddle run play | noise | 几乎不掉毛，学什么都快，毛要定期修剪
比熊 | 2 3 3 1 | cuddle play | | 像一团会笑的棉花，不太掉毛，要天天梳
柯基 | 3 3 3 2 | cuddle run play | allergy hair noise | 腿短，跑得却很快，什么热闹都要参加
柴犬 | 3 3 3 3 | run | allergy hair kids pets | 爱干净，有自己的想法，散步从不缺席
中华田园犬 | 3 3 2 2 | run play | allergy hair noise | 认人，忠心，身体结实，陪你走多远都行
金毛寻回犬 | 4 4 4 2 | cuddle run play | allergy hair elders | 对谁都温柔，叼着球就能高兴一整天
边境牧羊犬 | 4 4 3 4 | run play | allergy hair elders | 每天都要动脑子，也要跑够，不然会自己找活干
垂耳兔 | 2 2 2 1 | cuddle watch | allergy hair pets | 耳朵垂着，高兴了会原地跳起来转个身
侏儒兔 | 1 2 2 2 | watch cuddle | allergy hair pets kids | 巴掌大的兔子，胆子小，熟了会来蹭你的脚
金丝熊 | 1 1 1 1 | watch easy | noise pets | 晚上开工，把好吃的都塞进腮帮子带回家
布丁仓鼠 | 1 1 1 1 | watch easy | noise pets | 一个笼子和一只跑轮，就是它的整个王国
虎皮鹦鹉 | 1 2 1 1 | play watch | noise allergy pets | 小小一只，从早聊到晚，会学你吹的口哨
玄凤鹦鹉 | 2 3 2 2 | cuddle play | noise allergy pets | 喜欢停在肩上，低下头就是要你挠痒
文鸟 | 1 3 2 2 | cuddle play | allergy pets | 会在手心里睡着，每天都等你来说话
`

const words = (text: string) => text.split(' ').filter(Boolean)

export const CANDIDATES = LINES.trim()
  .split('\n')
  .map((line) => {
    const [name, needs, gives, bothers, about] = line.split('|').map((part) => part.trim()) as [
      string,
      string,
      string,
      string,
      string,
    ]
    return { name, needs: words(needs).map(Number), gives: words(gives), bothers: words(bothers), about }
  })
