/** The referral code in an address that invites to register. */
export function referralCode(url: string | null | undefined): string {
  if (!url?.includes('register')) return '';
  const query = url.slice(url.indexOf('?') + 1).split('#')[0];
  return url.includes('?') ? (new URLSearchParams(query).get('codigoReferido') ?? '') : '';
}
