import encodeQR from 'qr'

/** The card's own unit: the poster is 600 by 650 of them, and saved with two pixels for each. */
export const posterWidth = 600
export const posterHeight = 650
const DENSITY = 2

const qrcodeSize = 280
const CODE = { x: (posterWidth - qrcodeSize) / 2, y: 230 }
const MIDDLE = { x: posterWidth / 2, y: CODE.y + qrcodeSize / 2 }
/** Always the same pattern size, however long the link is. */
const VERSION = 10
const FAMILY = 'sans-serif'
const MARGIN = 40

export const DEFAULT_AVATAR = '/static/cat/1.png'
/** Milliseconds that the card waits for its owner's picture. */
const PATIENCE = 5000

interface FriendCard {
  userUid: string
  userNickname: string
  userAvatar: string
  /** What the code says. */
  qrcodeUrl: string
}

function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  // Without it the card could not be saved.
  picture.crossOrigin = 'anonymous'
  picture.src = address
  const late = new Promise<never>((_, reject) => setTimeout(reject, PATIENCE, new Error('image:fail timeout')))
  return Promise.race([picture.decode().then(() => picture), late])
}

/** Draws the friend card anew; an avatar that does not come gives way to the default one. */
export async function drawCard(card: FriendCard): Promise<Blob> {
  const avatar = await loadPicture(card.userAvatar).catch(() => loadPicture(DEFAULT_AVATAR))
  const canvas = document.createElement('canvas')
  canvas.width = posterWidth * DENSITY
  canvas.height = posterHeight * DENSITY
  const c = canvas.getContext('2d')!
  c.scale(DENSITY, DENSITY)
  c.imageSmoothingQuality = 'high'

  function write(text: string, y: number, font: string, colour: string) {
    c.font = `${font} ${FAMILY}`
    c.fillStyle = colour
    c.textAlign = 'center'
    c.fillText(text, posterWidth / 2, y, posterWidth - 2 * MARGIN)
  }
  function fillDisc(x: number, y: number, radius: number) {
    c.beginPath()
    c.arc(x, y, radius, 0, 2 * Math.PI)
    c.fill()
  }
  /** The avatar, cut to a circle; of one that is no square, the middle. */
  function drawAvatar(x: number, y: number, radius: number) {
    const { naturalWidth, naturalHeight } = avatar
    const side = Math.min(naturalWidth, naturalHeight)
    const [left, top] = [(naturalWidth - side) / 2, (naturalHeight - side) / 2]
    c.save()
    c.beginPath()
    c.arc(x, y, radius, 0, 2 * Math.PI)
    c.clip()
    c.drawImage(avatar, left, top, side, side, x - radius, y - radius, 2 * radius, 2 * radius)
    c.restore()
  }
  function drawCode() {
    // The card itself is the white border.
    const bordered = encodeQR(card.qrcodeUrl, 'raw', { ecc: 'high', version: VERSION, border: 1 })
    const rows = bordered.slice(1, -1).map((row) => row.slice(1, -1))
    /** Edges on whole pixels: no light shines through between two dark squares. */
    const edge = (place: number) => Math.round((place * qrcodeSize * DENSITY) / rows.length) / DENSITY
    c.fillStyle = '#1c2b3a'
    rows.forEach((row, y) =>
      row.forEach((isDark, x) => {
        if (isDark) c.fillRect(CODE.x + edge(x), CODE.y + edge(y), edge(x + 1) - edge(x), edge(y + 1) - edge(y))
      }),
    )
  }

  c.fillStyle = '#ffffff'
  c.fillRect(0, 0, posterWidth, posterHeight)
  drawAvatar(posterWidth / 2, 70, 40)
  write(card.userNickname, 152, 'normal bold 32px', '#333333')
  write(`VarnelleUID：${card.userUid}`, 196, '24px', '#999999')
  drawCode()
  c.fillStyle = '#ffffff'
  fillDisc(MIDDLE.x, MIDDLE.y, 34)
  drawAvatar(MIDDLE.x, MIDDLE.y, 30)
  write('扫一扫上面的二维码，加我为好友', 571, '24px', '#999999')

  return new Promise((resolve, reject) =>
    canvas.toBlob((picture) => (picture ? resolve(picture) : reject(new Error('canvasToTempFilePath:fail')))),
  )
}
