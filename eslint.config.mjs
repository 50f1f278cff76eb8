import antfu from '@antfu/eslint-config'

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
})
