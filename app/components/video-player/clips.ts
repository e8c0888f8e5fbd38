/**
 * Two sample videos for tests and the gallery. They last 20 seconds and show the current second as a number. They were
 * made with
 *
 *     ffmpeg -f lavfi -i "gradients=size=320x180:rate=10:duration=20:c0=0x1b5e35:c1=0x9ad7a0:c2=0x3b82f6:n=3,
 *       drawtext=text='%{eif\:t\:d\:2}':fontcolor=white:fontsize=64:x=(w-tw)/2:y=(h-th)/2"
 *       -c:v libvpx-vp9 -crf 50 -b:v 0 -g 20 wide.webm
 */
export const wideClip = new URL('./wide.webm', import.meta.url).pathname
export const tallClip = new URL('./tall.webm', import.meta.url).pathname
