const KEY = 'quendra.lostPassword';

/** Whose password is still to be replaced. A reload on the way there forgets nothing, closing the window does. */
export const lostPassword = {
  of: (idUser: number | string) => sessionStorage.setItem(KEY, String(idUser)),
  isOf: (idUser: number | string) => sessionStorage.getItem(KEY) === String(idUser),
  settled: () => sessionStorage.removeItem(KEY),
};
