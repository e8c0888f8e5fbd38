import { CATEGORY } from '../../app/data/general/codes'
import type { PetFieldDef } from '../../app/data/pets/pet-fields'
import type { FieldRule } from '../../app/data/general/form-fields'

type Question = Pick<PetFieldDef, 'fieldCode' | 'fieldName' | 'dataType'> & { rule?: FieldRule; unit?: string }

const createQuestion = (
  fieldCode: string,
  fieldName: string,
  dataType: string,
  otherFields: Partial<Question> = {},
): Question => ({
  fieldCode,
  fieldName,
  dataType,
  ...otherFields,
})
const createChoiceQuestion = (code: string, name: string, options: string, isMultiple = false) =>
  createQuestion(code, name, 'GROUP', { rule: { options: options.split(' '), ...(isMultiple && { multi: true }) } })

const BIRTHDAY = createQuestion('birthday', '生日', 'DATE')
const ARRIVAL = createQuestion('homeDate', '到家日期', 'DATE')
const SEX = createChoiceQuestion('sex', '性别', '公 母')
const createWeightQuestion = (maxKilograms: number) =>
  createQuestion('weight', '体重', 'NUMBER', { unit: 'kg', rule: { min: 0.1, max: maxKilograms } })
const WEIGHT_IN_GRAMS = createQuestion('weight', '体重', 'NUMBER', { unit: 'g', rule: { min: 1, max: 9999 } })

const PLANT_QUESTIONS = [
  BIRTHDAY,
  createChoiceQuestion('light', '光照', '全日照 半日照 散射光 耐阴'),
  createQuestion('waterDays', '浇水间隔', 'NUMBER', { unit: '天', rule: { min: 1, max: 60 } }),
  createQuestion('potSize', '盆径', 'NUMBER', { unit: 'cm', rule: { min: 3, max: 120 } }),
  createQuestion('repotted', '上次换盆', 'DATE'),
]

/** The questions about a pet or plant for each category. */
const FORMS: Record<string, Question[]> = {
  [CATEGORY.FISH]: [
    createQuestion('length', '体长', 'NUMBER', { unit: 'cm', rule: { min: 0.5, max: 100 } }),
    ARRIVAL,
    BIRTHDAY,
  ],
  [CATEGORY.SHRIMPS]: [ARRIVAL, BIRTHDAY],
  [CATEGORY.TURTLES]: [
    SEX,
    BIRTHDAY,
    WEIGHT_IN_GRAMS,
    createQuestion('shell', '背甲长度', 'NUMBER', { unit: 'cm', rule: { max: 150 } }),
    ARRIVAL,
  ],
  [CATEGORY.LIZARDS]: [
    SEX,
    BIRTHDAY,
    WEIGHT_IN_GRAMS,
    createChoiceQuestion('food', '主食', '蟋蟀 杜比亚 果泥 面包虫 蔬菜 其他', true),
    createQuestion('shed', '上次蜕皮', 'DATE'),
  ],
  [CATEGORY.CATS]: [
    SEX,
    BIRTHDAY,
    createWeightQuestion(20),
    createQuestion('coat', '毛色', 'STRING', { rule: { maxLength: 20 } }),
    createQuestion('neutered', '是否绝育', 'BOOLEAN'),
    ARRIVAL,
    createChoiceQuestion('character', '性格', '粘人 活泼 安静 贪吃 胆子大 怕生 其他', true),
    createQuestion('food', '常吃主粮', 'STRING'),
    createQuestion('dewormed', '上次驱虫', 'DATE'),
  ],
  // This form contains every type of field.
  [CATEGORY.DOGS]: [
    SEX,
    BIRTHDAY,
    createWeightQuestion(100),
    createQuestion('coat', '毛色', 'STRING', { rule: { maxLength: 20 } }),
    createQuestion('neutered', '是否绝育', 'BOOLEAN'),
    createQuestion('size', '体型', 'JSON', { rule: { options: ['小型', '中型', '大型'] } }),
    createChoiceQuestion('character', '性格', '粘人 活泼 安静 贪吃 勇敢 怕生 其他', true),
    createQuestion('walk', '遛弯时间', 'TIME'),
    createQuestion('vaccinated', '上次疫苗', 'DATETIME'),
  ],
  [CATEGORY.RABBITS]: [
    SEX,
    BIRTHDAY,
    createWeightQuestion(12),
    createQuestion('neutered', '是否绝育', 'BOOLEAN'),
    ARRIVAL,
  ],
  [CATEGORY.HAMSTERS]: [SEX, BIRTHDAY, WEIGHT_IN_GRAMS, ARRIVAL],
  [CATEGORY.BIRDS]: [
    SEX,
    BIRTHDAY,
    createQuestion('ring', '脚环编号', 'STRING', { rule: { maxLength: 20 } }),
    createQuestion('talks', '会说话', 'BOOLEAN'),
  ],
  [CATEGORY.FOLIAGE]: PLANT_QUESTIONS,
  [CATEGORY.SUCCULENTS]: PLANT_QUESTIONS,
  [CATEGORY.FLOWERS]: PLANT_QUESTIONS,
  [CATEGORY.SHADE_PLANTS]: PLANT_QUESTIONS,
  [CATEGORY.HERBS]: PLANT_QUESTIONS,
  [CATEGORY.WATER_PLANTS]: PLANT_QUESTIONS,
}

/**
 * Whether the form of a category contains a question. If it doesn't, ignore that field of a pet. The app saves a sex
 * for every new pet, for example, even for a snail.
 */
export const hasFormQuestion = (categoryId: unknown, code: string): boolean =>
  !!FORMS[String(categoryId)]?.some(({ fieldCode }) => fieldCode === code)

export const getPetForm = (categoryId: string): PetFieldDef[] =>
  (FORMS[categoryId] ?? []).map(({ rule, unit, ...question }, index) => ({
    ...question,
    isRequired: question.fieldCode === 'sex' ? 1 : 0,
    sortOrder: index + 1,
    validationRule: rule ? JSON.stringify(rule) : null,
    fieldConfig: unit ? JSON.stringify({ unit }) : null,
  }))
