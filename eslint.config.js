/*
 * Puts together the lint rules of the whole project as a flat list of blocks, each tied to a file
 * pattern. A file takes the settings of every block that matches it, and for the same rule the
 * later block wins, so the order matters. TypeScript gets the general and the type-aware rules,
 * while templates, styles and dictionaries have blocks of their own. The project's own rules come
 * in through the `house` plugin, and narrower blocks switch them on for the folders they concern.
 */
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';
import { floorPlan } from './scripts/lint/floor-plan.js';
import { lightRows } from './scripts/lint/light-rows.js';
import { lightStart } from './scripts/lint/light-start.js';
import { inlineStyles, styleFile } from './scripts/lint/styles.js';
import { dictionaryRule, jsonFile, templateTexts, texts } from './scripts/lint/texts.js';

/**
 * The project's own rules as a local plugin. A key here is the name that follows `house/` in the
 * blocks below: `dictionary` is switched on as `house/dictionary`, whatever the imported constant
 * is called. Renaming a key therefore means renaming its uses too.
 */
const house = {
  rules: {
    'floor-plan': floorPlan,
    'light-rows': lightRows,
    'light-start': lightStart,
    texts,
    'template-texts': templateTexts,
    dictionary: dictionaryRule,
    'style-file': styleFile,
    'inline-styles': inlineStyles,
  },
};

export default tseslint.config(
  { ignores: ['dist', '.angular', 'node_modules', 'test-results', 'playwright-report'] },
  {
    files: ['**/*.ts'],
    extends: [...tseslint.configs.recommended, ...angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    plugins: { house },
    rules: {
      'house/floor-plan': 'error',
      'house/light-start': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/no-empty-function': 'off',
      '@angular-eslint/component-class-suffix': 'off',
      '@angular-eslint/directive-selector': 'off',
      '@angular-eslint/component-selector': 'off',
      '@angular-eslint/no-input-rename': 'off',
      '@angular-eslint/no-output-native': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
    },
  },
  {
    // What only the types tell: a promise that nobody waits for, and a cast that says nothing.
    files: ['**/*.ts'],
    languageOptions: {
      parserOptions: {
        project: ['./tsconfig.spec.json', './tsconfig.node.json'],
        tsconfigRootDir: import.meta.dirname,
      },
    },
    rules: {
      '@typescript-eslint/await-thenable': 'error',
      '@typescript-eslint/no-floating-promises': [
        'error',
        {
          allowForKnownSafeCalls: [
            { from: 'package', package: 'node:test', name: ['describe', 'it', 'suite', 'test'] },
          ],
        },
      ],
      '@typescript-eslint/no-misused-promises': 'error',
      '@typescript-eslint/no-unnecessary-type-assertion': 'error',
    },
  },
  {
    // A stub may answer more than it is asked.
    files: ['**/*.{spec,test}.ts'],
    rules: { '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }] },
  },
  {
    files: ['**/*.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
    rules: { '@angular-eslint/template/eqeqeq': ['error', { allowNullOrUndefined: true }] },
  },
  { files: ['{app,core}/**/*.ts'], ignores: ['**/*.spec.ts'], rules: { 'house/texts': 'error' } },
  {
    files: ['{app,core}/**/*.html'],
    ignores: ['**/*.spec.ts/**'],
    plugins: { house },
    rules: { 'house/light-rows': 'error', 'house/template-texts': 'error' },
  },
  { files: ['app/**/*.ts'], ignores: ['**/*.spec.ts'], rules: { 'house/inline-styles': 'error' } },
  {
    files: ['{app,core}/**/*.ts'],
    ignores: ['**/*.spec.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'AssignmentExpression[left.property.name=/^on[a-z]+$/]',
          message: 'Nothing is drawn again after such an event: listen with addEventListener.',
        },
      ],
    },
  },
  {
    files: ['app/**/*.ts'],
    ignores: ['app/app.services.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        { name: 'ionicons', message: 'Icons go by their names; app/icons.ts brings them.' },
      ],
    },
  },
  {
    files: ['app/**/*.css'],
    ignores: ['app/styles/**'],
    languageOptions: { parser: jsonFile },
    plugins: { house },
    rules: { 'house/style-file': 'error' },
  },
  {
    files: ['assets/i18n/*.json'],
    languageOptions: { parser: jsonFile },
    plugins: { house },
    rules: { 'house/dictionary': 'error' },
  },
);
