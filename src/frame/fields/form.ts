import { reactive, watch } from 'vue'

/** Says what is wrong with a typed text, or nothing. */
export type Rule = (text: string) => string | undefined
type Rules<Name extends string> = Partial<Record<Name, Rule[]>>

export const required = (message: string): Rule => text => text ? undefined : message

export const notBlank = (message: string): Rule => text => text.trim() ? undefined : message

/**
 * Checks typed fields by their rules: each one when it changes or is left, all of them before they are sent.
 * `errors` holds what stands at a field.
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
  // Other rules start anew, also where the page has emptied a field for them.
  watch(rules, () => Object.keys(errors).forEach(name => errors[name] = ''), { flush: 'post' })

  return {
    errors,
    check,
    /** Each wrong field says so. */
    checkAll: () => (Object.keys(rules()) as Name[]).map(check).every(Boolean),
  }
}
