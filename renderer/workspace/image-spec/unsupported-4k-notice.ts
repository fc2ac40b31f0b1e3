/**
 * Tells users that the current model lacks 4K and suggests alternatives.
 */
export const UNSUPPORTED_4K_NOTICE =
  '当前模型不支持 4k 分辨率，2k 分辨率对于绝大部分应用场景都可以满足使用，如需生成 4k 分辨率的图片，请下载客户端版本使用更专业图片模型'
