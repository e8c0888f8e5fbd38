import { CATEGORY } from '../../app/data/general/codes'
import type { PetFieldDef } from '../../app/data/pets/pet-fields'
import type { FieldRule } from '../../app/data/general/form-fields'

type Question = Pick<PetFieldDef, 'fieldCode' | 'fieldName' | 'dataType'> & { rule?: FieldRule; unit?: string }

const ask = (fieldCode: string, fieldName: string, dataType: string, more: Partial<Question> = {}): Question => ({
  fieldCode,
  fieldName,
  dataType,
  ...more,
})
const choice = (code: string, name: string, options: string, multi = false) =>
  ask(code, name, 'GROUP', { rule: { options: options.split(' '), ...(multi && { multi }) } })

const BIRTHDAY = ask('birthday', '生日', 'DATE')
const ARRIVAL = ask('homeDate', '到家日期', 'DATE')
const SEX = choice('sex', '性别', '公 母')
const kilograms = (max: number) => ask('weight', '体重', 'NUMBER', { unit: 'kg', rule: { min: 0.1, max } })
const grams = ask('weight', '体重', 'NUMBER', { unit: 'g', rule: { min: 1, max: 9999 } })

const PLANT = [
  BIRTHDAY,
  choice('light', '光照', '全日照 半日照 散射光 耐阴'),
  ask('waterDays', '浇水间隔', 'NUMBER', { unit: '天', rule: { min: 1, max: 60 } }),
  ask('potSize', '盆径', 'NUMBER', { unit: 'cm', rule: { min: 3, max: 120 } }),
  ask('repotted', '上次换盆', 'DATE'),
]

/** What each category asks of its animals and plants. */
const FORMS: Record<string, Question[]> = {
  [CATEGORY.FISH]: [ask('length', '体长', 'NUMBER', { unit: 'cm', rule: { min: 0.5, max: 100 } }), ARRIVAL, BIRTHDAY],
  [CATEGORY.SHRIMPS]: [ARRIVAL, BIRTHDAY],
  [CATEGORY.TURTLES]: [
    SEX,
    BIRTHDAY,
    grams,
    ask('shell', '背甲长度', 'NUMBER', { unit: 'cm', rule: { max: 150 } }),
    ARRIVAL,
  ],
  [CATEGORY.LIZARDS]: [
    SEX,
    BIRTHDAY,
    grams,
    choice('food', '主食', '蟋蟀 杜比亚 果泥 面包虫 蔬菜 其他', true),
    ask('shed', '上次蜕皮', 'DATE'),
  ],
  [CATEGORY.CATS]: [
    SEX,
    BIRTHDAY,
    kilograms(20),
    ask('coat', '毛色', 'STRING', { rule: { maxLength: 20 } }),
    ask('neutered', '是否绝育', 'BOOLEAN'),
    ARRIVAL,
    choice('character', '性格', '粘人 活泼 安静 贪吃 胆子大 怕生 其他', true),
    ask('food', '常吃主粮', 'STRING'),
    ask('dewormed', '上次驱虫', 'DATE'),
  ],
  // Every kind of field.
  [CATEGORY.DOGS]: [
    SEX,
    BIRTHDAY,
    kilograms(100),
    ask('coat', '毛色', 'STRING', { rule: { maxLength: 20 } }),
    ask('neutered', '是否绝育', 'BOOLEAN'),
    ask('size', '体型', 'JSON', { rule: { options: ['小型', '中型', '大型'] } }),
    choice('character', '性格', '粘人 活泼 安静 贪吃 勇敢 怕生 其他', true),
    ask('walk', '遛弯时间', 'TIME'),
    ask('vaccinated', '上次疫苗', 'DATETIME'),
  ],
  [CATEGORY.RABBITS]: [SEX, BIRTHDAY, kilograms(12), ask('neutered', '是否绝育', 'BOOLEAN'), ARRIVAL],
  [CATEGORY.HAMSTERS]: [SEX, BIRTHDAY, grams, ARRIVAL],
  [CATEGORY.BIRDS]: [
    SEX,
    BIRTHDAY,
    ask('ring', '脚环编号', 'STRING', { rule: { maxLength: 20 } }),
    ask('talks', '会说话', 'BOOLEAN'),
  ],
  [CATEGORY.FOLIAGE]: PLANT,
  [CATEGORY.SUCCULENTS]: PLANT,
  [CATEGORY.FLOWERS]: PLANT,
  [CATEGORY.SHADE_PLANTS]: PLANT,
  [CATEGORY.HERBS]: PLANT,
  [CATEGORY.WATER_PLANTS]: PLANT,
}

/** Without it a record's answer means nothing: the app gives every new pet a sex, also a snail. */
export const asksFor = (categoryId: unknown, code: string): boolean =>
  !!FORMS[String(categoryId)]?.some(({ fieldCode }) => fieldCode === code)

export const formOf = (categoryId: string): PetFieldDef[] =>
  (FORMS[categoryId] ?? []).map(({ rule, unit, ...question }, index) => ({
    ...question,
    isRequired: question.fieldCode === 'sex' ? 1 : 0,
    sortOrder: index + 1,
    validationRule: rule ? JSON.stringify(rule) : null,
    fieldConfig: unit ? JSON.stringify({ unit }) : null,
  }))
