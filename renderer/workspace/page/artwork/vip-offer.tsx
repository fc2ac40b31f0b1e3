/*
 * Offers the VIP upgrade in a dialog whose visibility belongs to the caller: both buttons and the
 * backdrop end in `onClose`, and only the primary button goes on to the recharge page.
 */
import { Button } from '../../../ui/button'
import { Dialog } from '../../../ui/overlays/dialog'
import { openRecharge } from '../open-recharge'
import './vip-offer.css'

export function VipOffer({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      title="升级 VIP，解锁无水印"
      onClose={onClose}
      closeOnBackdrop
      actions={
        <>
          <Button onClick={onClose}>残忍拒绝</Button>
          <Button
            variant="primary"
            onClick={() => {
              // The dialog closes first, so it no longer covers the workspace while the browser
              // opens.
              onClose()
              openRecharge()
            }}
          >
            去升级
          </Button>
        </>
      }
    >
      <span className="vip-offer-badge">VIP</span>
      <p>
        充值任意金额，升级成 VIP 用户，解锁更多功能，可下载无水印版图片（无需重新生成，刷新即可）。
      </p>
    </Dialog>
  )
}
