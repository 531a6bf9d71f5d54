/** The product's mark: a rounded square with two eyes. */
export function Logo({ size = 96, label = 'Vesk Bot', className }: { size?: number; label?: string; className?: string }) {
  return (
    <svg viewBox="0 0 100 100" width={size} height={size} role="img" aria-label={label} className={className}>
      <title>{label}</title>
      <path fill="var(--logo-violet)" d="M22 0 H78 Q100 0 100 22 V78 Q100 100 78 100 H22 Q0 100 0 78 V22 Q0 0 22 0 Z" />
      <path
        stroke="var(--logo-violet-ink)"
        strokeWidth={size <= 22 ? 10.5 : 9.5}
        strokeLinecap="round"
        d="M38 41 L40 57 M62 41 L60 57"
      />
    </svg>
  )
}
