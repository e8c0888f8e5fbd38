import js from '@eslint/js'
import regexp from 'eslint-plugin-regexp'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** Imports go one way: pages → components, composables → data → services → shell. */
const floors = ['shell', 'services', 'data', 'composables', 'components', 'pages']

const mayNotClimb = floors.slice(0, -1).map((floor, index) => {
  // Composables and components stand beside each other.
  const above = floors.slice(floor === 'composables' ? index + 2 : index + 1)
  return {
    files: [`app/${floor}/**/*.{ts,vue}`],
    ignores: ['**/*.test.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^(\\.\\./)+(${above.join('|')})/`,
              // A record's type may be named anywhere; it is gone after the build.
              allowTypeImports: true,
              message: `${floor}/ knows nothing of the floors above it.`,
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
      // The type check takes a component whose import is missing for an element of the browser.
      'vue/no-undef-components': 'error',
      'vue/require-default-prop': 'off',
      'vue/one-component-per-file': 'off',
      // Prettier's business.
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
    // What people write comes through here: a long text of theirs may hold up nobody. Tests and scripts read only ours.
    files: ['{app,backend}/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    plugins: { regexp },
    rules: { 'regexp/no-super-linear-backtracking': 'error', 'regexp/no-super-linear-move': 'error' },
  },
  ...mayNotClimb,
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
              message: 'The backend shares records, codes and endpoints with the app, not its code.',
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
        { patterns: [{ regex: '^\\.\\./(?!\\.\\./)', message: 'The core knows no subject.' }] },
      ],
    },
  },
  // Files of an area and of the folders in it.
  ...['', '/*', '/*/*'].map((folder, depth) => ({
    files: [`app/pages/*${folder}/*.{ts,vue}`],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            { regex: `^(\\.\\./){${depth + 1}}(?!\\.\\.)`, message: 'An area never imports from another area.' },
            { regex: '/services/request$', message: 'Calls to the backend stand in data/.' },
          ],
        },
      ],
    },
  })),
)
