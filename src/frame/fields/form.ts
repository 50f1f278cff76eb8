import { reactive, watch } from 'vue'

/** Returns what is wrong with a text, or undefined. */
export type Rule = (text: string) => string | undefined
type Rules<Name extends string> = Partial<Record<Name, Rule[]>>

export const required = (message: string): Rule => text => text ? undefined : message

export const notBlank = (message: string): Rule => text => text.trim() ? undefined : message

/**
 * Validates form fields when they change or lose focus, and all of them before submitting. `errors` has the message for
 * each field.
 */
export function useForm<Name extends string>(fields: Record<Name, string>, rules: () => Rules<Name>) {
  const errors = reactive<Record<string, string>>({})

  function check(name: Name): boolean {
    const wrong = rules()[name]?.map(rule => rule(fields[name])).find(Boolean)
    errors[name] = wrong ?? ''
    return !wrong
  }

  for (const name of Object.keys(fields) as Name[])
    watch(() => fields[name], () => check(name))
  // New rules clear the errors, also if the page has emptied a field.
  watch(rules, () => Object.keys(errors).forEach(name => errors[name] = ''), { flush: 'post' })

  return {
    errors,
    check,
    /** Checks all fields and shows their errors. */
    checkAll: () => (Object.keys(rules()) as Name[]).map(check).every(Boolean),
  }
}
