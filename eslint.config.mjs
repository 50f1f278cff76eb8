/*
 * Builds the lint rules in layers: shared ones first, then blocks for single folders. A later
 * block overrides an earlier one for the files it matches, which is how server, script and bench
 * code may log freely. The two syntax bans cover separate folders, because options for the same
 * rule replace each other instead of adding up.
 */
import antfu from '@antfu/eslint-config'

/**
 * Matches an arrow function without a return type that is passed directly to a call whose first
 * argument starts with a slash. The selectors below narrow it to expression bodies and to values
 * returned at the top level of a block.
 */
const ENDPOINT = 'CallExpression[arguments.0.value=/^\\//] > ArrowFunctionExpression:not([returnType])'
const MISSING_RETURN_TYPE = 'An endpoint names the type of its answer, the one in src/api, as in (call): UserProfile => …'

export default antfu({
  typescript: true,
  vue: true,
  markdown: false,
  ignores: ['dist', 'android', 'ios', 'public', 'shots', 'world'],
  rules: {
    'no-alert': 'error',
    'no-console': ['error', { allow: ['warn', 'error', 'debug'] }],
    'vue/no-v-html': 'error',
    'vue/prop-name-casing': 'off',
    'vue/custom-event-name-casing': 'off',
    'node/prefer-global/process': 'off',
    'ts/method-signature-style': 'off',
    'antfu/top-level-function': 'off',
    'unicorn/consistent-function-scoping': 'off',
  },
}, {
  files: ['server/**', 'scripts/**', 'bench/**'],
  rules: { 'no-console': 'off' },
}, {
  files: ['src/**'],
  rules: {
    'no-restricted-syntax': [
      'error',
      { selector: 'CallExpression[callee.name="defineStore"] > :function', message: 'A store tells its state as a function, so that signing out can empty it: defineStore(name, { state: () => … })' },
    ],
  },
}, {
  files: ['server/areas/**'],
  rules: {
    'no-restricted-syntax': [
      'error',
      { selector: `${ENDPOINT}[body.type!="BlockStatement"]`, message: MISSING_RETURN_TYPE },
      { selector: `${ENDPOINT} > BlockStatement > ReturnStatement[argument]`, message: MISSING_RETURN_TYPE },
    ],
  },
})
