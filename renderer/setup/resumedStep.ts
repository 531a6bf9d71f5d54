const KEY = 'veskbot.welcome.resume'

const steps = ['hello', 'model', 'bots', 'meet'] as const
export type WelcomeStep = (typeof steps)[number]

/** Where the welcome was left. Without a model nobody could answer at its end, and with one nobody has to choose it again. */
export function resumedStep(hasModel: boolean): WelcomeStep {
  const step = steps.find((known) => known === read()) ?? 'hello'
  if (hasModel) return step === 'meet' ? step : 'bots'
  return step === 'hello' ? step : 'model'
}

/** Without storage the welcome begins anew. */
export function rememberStep(step: WelcomeStep): void {
  try {
    localStorage.setItem(KEY, step)
  } catch {}
}

export function forgetStep(): void {
  try {
    localStorage.removeItem(KEY)
  } catch {}
}

function read(): string | null {
  try {
    return localStorage.getItem(KEY)
  } catch {
    return null
  }
}
