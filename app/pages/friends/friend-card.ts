import encodeQR from 'qr'

/** Size of the friend card, in units of its own. The saved picture has two pixels for each unit. */
export const posterWidth = 600
export const posterHeight = 650
const PIXEL_RATIO = 2

const qrcodeSize = 280
const QRCODE_POSITION = { x: (posterWidth - qrcodeSize) / 2, y: 230 }
const QRCODE_CENTER = { x: posterWidth / 2, y: QRCODE_POSITION.y + qrcodeSize / 2 }
/** Size of the QR code's pattern. It is fixed, so that it doesn't depend on the length of the link. */
const QR_VERSION = 10
const FONT_FAMILY = 'sans-serif'
const MARGIN = 40

export const DEFAULT_AVATAR = '/static/cat/1.png'
/** Milliseconds to wait for the user's avatar. */
const AVATAR_TIMEOUT_MS = 5000

interface FriendCardContent {
  userUid: string
  userNickname: string
  userAvatar: string
  /** The link in the QR code. */
  qrcodeUrl: string
}

function loadPicture(url: string): Promise<HTMLImageElement> {
  const picture = new Image()
  // Browsers refuse to save a canvas that contains a picture from another server, unless the picture was loaded with
  // this attribute.
  picture.crossOrigin = 'anonymous'
  picture.src = url
  const timeout = new Promise<never>((_, reject) =>
    setTimeout(reject, AVATAR_TIMEOUT_MS, new Error('image:fail timeout')),
  )
  return Promise.race([picture.decode().then(() => picture), timeout])
}

/** Draws a friend card and returns it as a PNG picture. If the avatar can't be loaded, uses the default avatar. */
export async function drawFriendCard(card: FriendCardContent): Promise<Blob> {
  const avatar = await loadPicture(card.userAvatar).catch(() => loadPicture(DEFAULT_AVATAR))
  const canvas = document.createElement('canvas')
  canvas.width = posterWidth * PIXEL_RATIO
  canvas.height = posterHeight * PIXEL_RATIO
  const context = canvas.getContext('2d')!
  context.scale(PIXEL_RATIO, PIXEL_RATIO)
  context.imageSmoothingQuality = 'high'

  function drawText(text: string, y: number, font: string, colour: string) {
    context.font = `${font} ${FONT_FAMILY}`
    context.fillStyle = colour
    context.textAlign = 'center'
    context.fillText(text, posterWidth / 2, y, posterWidth - 2 * MARGIN)
  }
  function fillCircle(x: number, y: number, radius: number) {
    context.beginPath()
    context.arc(x, y, radius, 0, 2 * Math.PI)
    context.fill()
  }
  /** Draws the avatar as a circle. If it is not square, only its middle is visible. */
  function drawAvatar(x: number, y: number, radius: number) {
    const { naturalWidth, naturalHeight } = avatar
    const side = Math.min(naturalWidth, naturalHeight)
    const [left, top] = [(naturalWidth - side) / 2, (naturalHeight - side) / 2]
    context.save()
    context.beginPath()
    context.arc(x, y, radius, 0, 2 * Math.PI)
    context.clip()
    context.drawImage(avatar, left, top, side, side, x - radius, y - radius, 2 * radius, 2 * radius)
    context.restore()
  }
  function drawQRCode() {
    // Removes the white border of the QR code, because the card is white.
    const rowsWithBorder = encodeQR(card.qrcodeUrl, 'raw', { ecc: 'high', version: QR_VERSION, border: 1 })
    const rows = rowsWithBorder.slice(1, -1).map((row) => row.slice(1, -1))
    /**
     * Returns where a row or column of the QR code's squares begins, rounded to whole pixels. Otherwise a thin line
     * would be visible between two dark squares.
     */
    const getQRSquareStart = (index: number) =>
      Math.round((index * qrcodeSize * PIXEL_RATIO) / rows.length) / PIXEL_RATIO
    context.fillStyle = '#1c2b3a'
    rows.forEach((row, y) =>
      row.forEach((isDark, x) => {
        if (isDark)
          context.fillRect(
            QRCODE_POSITION.x + getQRSquareStart(x),
            QRCODE_POSITION.y + getQRSquareStart(y),
            getQRSquareStart(x + 1) - getQRSquareStart(x),
            getQRSquareStart(y + 1) - getQRSquareStart(y),
          )
      }),
    )
  }

  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, posterWidth, posterHeight)
  drawAvatar(posterWidth / 2, 70, 40)
  drawText(card.userNickname, 152, 'normal bold 32px', '#333333')
  drawText(`VarnelleUID：${card.userUid}`, 196, '24px', '#999999')
  drawQRCode()
  context.fillStyle = '#ffffff'
  fillCircle(QRCODE_CENTER.x, QRCODE_CENTER.y, 34)
  drawAvatar(QRCODE_CENTER.x, QRCODE_CENTER.y, 30)
  drawText('扫一扫上面的二维码，加我为好友', 571, '24px', '#999999')

  return new Promise((resolve, reject) =>
    canvas.toBlob((picture) => (picture ? resolve(picture) : reject(new Error('canvasToTempFilePath:fail')))),
  )
}
