import { reactive, watch } from 'vue'

/** Returns the error message for a field's text, or undefined if the text is valid. */
export type Rule = (text: string) => string | undefined
type Rules<Name extends string> = Partial<Record<Name, Rule[]>>

export const required = (message: string): Rule => text => text ? undefined : message

export const notBlank = (message: string): Rule => text => text.trim() ? undefined : message

/**
 * Validates a form field whenever its text changes. The page calls `check` when a field loses focus, and `checkAll`
 * before submitting. `errors` holds the current message of each field.
 */
export function useFormValidation<Name extends string>(fields: Record<Name, string>, rules: () => Rules<Name>) {
  const errors = reactive<Record<string, string>>({})

  function check(name: Name): boolean {
    const wrong = rules()[name]?.map(rule => rule(fields[name])).find(Boolean)
    errors[name] = wrong ?? ''
    return !wrong
  }

  for (const name of Object.keys(fields) as Name[])
    watch(() => fields[name], () => check(name))
  // When the rules change, for example from signing in by password to signing in by code, clears all errors. `post`
  // runs this after the watchers above, which would report a field that the page has emptied at the same time.
  watch(rules, () => Object.keys(errors).forEach(name => errors[name] = ''), { flush: 'post' })

  return {
    errors,
    check,
    /** Validates all fields, puts their messages into `errors` and returns whether all are valid. */
    checkAll: () => (Object.keys(rules()) as Name[]).map(check).every(Boolean),
  }
}
