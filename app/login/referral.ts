/** Whether the registration screen has had its invitation: the address that opened the application stays known. */
export const invitation = { followed: false };

/** The referral code in an address that invites to register. */
export function referralCode(url: string | null | undefined): string {
  if (!url?.includes('register')) return '';
  const query = url.slice(url.indexOf('?') + 1).split('#')[0];
  return url.includes('?') ? (new URLSearchParams(query).get('codigoReferido') ?? '') : '';
}
