/*
 * Plays the template's video into a render texture, which the RawImage beside the player displays;
 * PlayBGM starts it, and OnDestroy releases the texture.
 */
using Engine;
using Engine.UI;
using Engine.Video;

namespace Norq;

// The video in the background, if the start screen has one.
public partial class Framework
{
    public sealed partial class PreludeCanvas
    {
        const int VIDEO_WIDTH = 1280, VIDEO_HEIGHT = 640;

        VideoPlayer? _video;
        RenderTexture? _videoRenderTexture;

        void PlayVideo()
        {
            // Without a player, or without an image and a group on its object, the screen simply
            // has no video.
            if (_video == null || _video.GetComponent<RawImage>() is not { } image || _video.GetComponent<CanvasGroup>() is not { } group)
                return;
            group.alpha = 0;
            image.color = Color.white;
            if (_videoRenderTexture == null)
            {
                _videoRenderTexture = new RenderTexture(VIDEO_WIDTH, VIDEO_HEIGHT, 0) { name = "RTVideo" };
                Graphics.SetTarget(_videoRenderTexture);
                // A new render texture has undefined content, which could be visible until the
                // first video frame arrives.
                Graphics.Clear(Color.clear);
                Graphics.SetTarget(null);
            }
            image.texture = _videoRenderTexture;
            _video.targetTexture = _videoRenderTexture;
            _video.isLooping = true;
            _video.Play();
            Tweener.alphaCanvas(group, 1, 0.25f);
        }

        void ReleaseVideo()
        {
            if (_videoRenderTexture == null) return;
            _videoRenderTexture.Release();
            Destroy(_videoRenderTexture);
            // Lets a later PlayVideo create a new texture instead of using the destroyed one.
            _videoRenderTexture = null;
        }
    }
}
