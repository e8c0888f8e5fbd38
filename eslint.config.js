import js from '@eslint/js'
import regexp from 'eslint-plugin-regexp'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** The layers of the app, which are folders of `app/`. A layer must not import from the ones after it in this list. */
const layers = ['shell', 'services', 'data', 'composables', 'components', 'pages']

const layerRules = layers.slice(0, -1).map((layer, index) => {
  // Composables and components may import each other.
  const higherLayers = layers.slice(layer === 'composables' ? index + 2 : index + 1)
  return {
    files: [`app/${layer}/**/*.{ts,vue}`],
    ignores: ['**/*.test.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^(\\.\\./)+(${higherLayers.join('|')})/`,
              // All layers may import types, because types don't exist in the built app.
              allowTypeImports: true,
              message: `${layer}/ must not import from ${higherLayers.join('/, ')}/.`,
            },
          ],
        },
      ],
    },
  }
})

export default ts.config(
  { ignores: ['dist', 'node_modules', 'public', 'data', 'native/{android,ios,www}'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      'no-undef': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      // The type check doesn't find a missing import of a component, because it takes the tag for an HTML element.
      'vue/no-undef-components': 'error',
      'vue/require-default-prop': 'off',
      'vue/one-component-per-file': 'off',
      // These rules are off, because Prettier formats the code.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
    },
  },
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    // Forbids regular expressions that become very slow on long texts, because the app and the backend use them on
    // texts from users. Tests and scripts only read texts of this project.
    files: ['{app,backend}/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    plugins: { regexp },
    rules: { 'regexp/no-super-linear-backtracking': 'error', 'regexp/no-super-linear-move': 'error' },
  },
  ...layerRules,
  {
    files: ['backend/**/*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '/app/(?!data/general/codes$|services/endpoints/)',
              allowTypeImports: true,
              message: 'The backend may import only types, codes and endpoints from the app.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['backend/core/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '^\\.\\./(?!\\.\\./)',
              message: 'backend/core/ must not import from the other folders of the backend.',
            },
          ],
        },
      ],
    },
  },
  // Each folder of `app/pages` is an area. The rules apply to its files and to two levels of folders in it.
  ...['', '/*', '/*/*'].map((folder, depth) => ({
    files: [`app/pages/*${folder}/*.{ts,vue}`],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^(\\.\\./){${depth + 1}}(?!\\.\\.)`,
              message: 'A folder of app/pages/ must not import from another one.',
            },
            { regex: '/services/request$', message: 'Requests to the backend belong into app/data/.' },
          ],
        },
      ],
    },
  })),
)
