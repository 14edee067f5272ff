/*
 * Lints the TypeScript and Vue sources through a list of entries, where a later entry overrides an
 * earlier one for the files both match. The shared presets come first, so the project's own rules
 * win over them. Entries without `files` are not narrowed to a file pattern, unlike the Vue rules
 * and the promise rule. The promise rule needs type information, which is why its entry turns on
 * `projectService`.
 */
import { defineConfig } from 'eslint/config'
import regexp from 'eslint-plugin-regexp'
import vue from 'eslint-plugin-vue'
import typescript from 'typescript-eslint'

export default defineConfig(
  { ignores: ['.output', '**/.cache', 'release', 'test-results', '**/fixtures'] },
  typescript.configs.recommended,
  vue.configs['flat/essential'],
  {
    plugins: { regexp },
    rules: {
      'regexp/no-super-linear-backtracking': 'error',
      eqeqeq: ['error', 'smart'],
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
    },
  },
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: typescript.parser } },
    rules: {
      'vue/multi-word-component-names': 'off',
      'vue/component-api-style': ['error', ['script-setup']],
      'vue/no-v-html': 'error',
      'vue/no-restricted-v-bind': [
        'error',
        {
          argument: 'disabled',
          element: '/^(v-.*|button|input|select|textarea)$/',
          message: 'It drops the focus: use "aria-disabled" or "readonly".',
        },
      ],
    },
  },
  {
    // A forgotten `await` is how a failed save comes to look like a success.
    files: ['{shared,host,window,ziduruve3}/**/*.ts'],
    languageOptions: { parserOptions: { projectService: true } },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
)
