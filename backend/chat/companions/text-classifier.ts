import { setImmediate } from 'node:timers/promises'

/** The labels that a text may have, each with its probability. The most probable is first. */
export type LabelProbabilities = [label: string, probability: number][]
export type Classifier = (text: string) => LabelProbabilities

/** The features of a text, such as the words in it. Both lists have one number for each feature. */
interface Features {
  /** Index of the feature's first weight in the list of all weights. It has one weight for each label. */
  rows: number[]
  /** How important the feature is in this text, from 0 to 1. */
  values: number[]
}

const TRAINING_ROUNDS = 4
const LEARNING_RATE = 4
/** Factor for the learning rate of the biases, which express how frequent each label is. */
const BIAS_RATE_FACTOR = 0.1
/** Importance of synonym groups compared with n-grams. */
const SYNONYM_WEIGHT = 2
/** If the error of a probability is smaller, training doesn't change its weights. This saves time. */
const MIN_ERROR = 0.003
/** English words are shortened to this length, so that "vomits" and "vomiting" are the same. */
const MAX_WORD_LENGTH = 5
/** Maximum time for which training blocks other work, in milliseconds. */
const MAX_BLOCKING_MS = 5

/**
 * Returns all Chinese characters and English words of a text, and all pairs of neighbours. `^` and `$` mark the
 * beginning and the end.
 */
function extractNGrams(text: string): string[] {
  const normalizedText = text.replace(/\d+(?:\.\d+)?/g, '0').replace(/[^\p{L}\p{N}＿]+/gu, ' ')
  const units = ['^', ...(normalizedText.match(/[a-z]+|./gu) ?? []).map((unit) => unit.slice(0, MAX_WORD_LENGTH)), '$']
  return units.flatMap((unit, index) => [unit, unit + (units[index + 1] ?? '')])
}

/** Returns a number that looks random, but is always the same for a text. */
function hashText(text: string): number {
  let hash = 1
  for (const character of text) hash = (hash * 48271 + character.codePointAt(0)! * 7919) % 2147483647
  return hash
}

/**
 * Shuffles examples that are sorted by label, because the classifier would forget the first labels while it learns the
 * last. The order depends only on the texts, so a new example doesn't change that of the others.
 */
const shuffleExamples = <T extends readonly [string, string]>(examples: T[]): T[] =>
  examples
    .map((example) => ({ example, hash: hashText(example[1]) }))
    .sort((a, b) => a.hash - b.hash)
    .map(({ example }) => example)

/** Creates a function that long work calls regularly. Every `MAX_BLOCKING_MS` it pauses, so that other work can run. */
function createEventLoopPause() {
  let startTime = performance.now()
  return async () => {
    if (performance.now() - startTime < MAX_BLOCKING_MS) return
    await setImmediate()
    startTime = performance.now()
  }
}

/**
 * Trains a classifier with examples. It is a softmax regression over n-grams and synonym groups. This takes a second or
 * two. The same examples always result in the same classifier.
 */
export async function trainClassifier(
  sortedExamples: (readonly [label: string, text: string])[],
  synonymGroups: RegExp[],
): Promise<Classifier> {
  const examples = shuffleExamples(sortedExamples)
  const pause = createEventLoopPause()
  const labels = [...new Set(examples.map(([label]) => label))]
  const labelCount = labels.length
  const getFeatureNames = (text: string) => [
    ...new Set([
      ...extractNGrams(text),
      ...synonymGroups.flatMap((pattern, index) => (pattern.test(text) ? `#${index}` : [])),
    ]),
  ]
  const namesByExample: string[][] = []
  const exampleCounts = new Map<string, number>()
  for (const [, text] of examples) {
    const names = getFeatureNames(text)
    namesByExample.push(names)
    for (const name of names) exampleCounts.set(name, (exampleCounts.get(name) ?? 0) + 1)
    await pause()
  }
  /** The features that occur in the examples. Rare ones are more important, because they say more about the label. */
  const knownFeatures = new Map(
    [...exampleCounts].map(([name, count], index) => [
      name,
      {
        row: index * labelCount,
        importance: Math.sqrt(Math.log(1 + examples.length / count)) * (name.startsWith('#') ? SYNONYM_WEIGHT : 1),
      },
    ]),
  )
  const weights = new Float32Array(knownFeatures.size * labelCount)
  const biases = new Float32Array(labelCount)

  function findKnownFeatures(featureNames: string[]): Features {
    const foundFeatures = featureNames.flatMap((name) => knownFeatures.get(name) ?? [])
    const norm = Math.hypot(...foundFeatures.map(({ importance }) => importance)) || 1
    return {
      rows: foundFeatures.map(({ row }) => row),
      values: foundFeatures.map(({ importance }) => importance / norm),
    }
  }

  function computeProbabilities({ rows, values }: Features): Float32Array {
    const probabilities = biases.slice()
    for (let feature = 0; feature < rows.length; feature++) {
      const row = rows[feature]!
      const value = values[feature]!
      for (let label = 0; label < labelCount; label++) probabilities[label]! += weights[row + label]! * value
    }
    const highest = Math.max(...probabilities)
    let sum = 0
    for (let label = 0; label < labelCount; label++)
      sum += probabilities[label] = Math.exp(probabilities[label]! - highest)
    for (let label = 0; label < labelCount; label++) probabilities[label]! /= sum
    return probabilities
  }

  const trainingData: (Features & { correctLabel: number })[] = []
  for (const [index, [label]] of examples.entries()) {
    trainingData.push({ ...findKnownFeatures(namesByExample[index]!), correctLabel: labels.indexOf(label) })
    await pause()
  }
  for (let round = 0; round < TRAINING_ROUNDS; round++) {
    const learningRate = LEARNING_RATE * (1 - round / TRAINING_ROUNDS)
    for (const { correctLabel, ...features } of trainingData) {
      const errors = computeProbabilities(features)
      errors[correctLabel]! -= 1
      for (let label = 0; label < labelCount; label++) {
        const step = learningRate * errors[label]!
        if (Math.abs(errors[label]!) < MIN_ERROR) continue
        biases[label]! -= step * BIAS_RATE_FACTOR
        for (let feature = 0; feature < features.rows.length; feature++)
          weights[features.rows[feature]! + label]! -= step * features.values[feature]!
      }
      await pause()
    }
  }

  return (text) =>
    [...computeProbabilities(findKnownFeatures(getFeatureNames(text)))]
      .map((probability, index): LabelProbabilities[number] => [labels[index]!, probability])
      .sort(([, a], [, b]) => b - a)
}
