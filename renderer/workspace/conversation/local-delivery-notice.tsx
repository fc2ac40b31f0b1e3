interface LocalDeliveryNoticeProps {
  count: number
  /** The images were also uploaded to the service. */
  synced: boolean
}

/** Tells other devices that images were generated locally on one machine. */
export function LocalDeliveryNotice({ count, synced }: LocalDeliveryNoticeProps) {
  return (
    <section aria-label="桌面端生成结果">
      <div className="agent-card-header">
        <h3>桌面端生成完成 · {count} 张</h3>
        <span className="agent-card-note">{synced ? '图片已同步' : '仅保存在本机'}</span>
      </div>
      <p>
        {synced
          ? '已同步的图片可在此查看；原始作品保留在桌面端。'
          : '请在生成图片的桌面端查看原始作品。'}
      </p>
    </section>
  )
}
